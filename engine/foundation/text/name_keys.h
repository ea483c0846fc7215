// Names in a form in which they can be compared, and texts rid of what a field can't hold. All work on bytes,
// letters and digits are ASCII, and no text gets longer. They return 1, or 0 when the text is null.
#pragma once

int text_capitalise_words(char *text);
// As the user wants typed names: in capitals, with capitals at the start of words, or as they are.
int text_apply_case_style(char *text);
void text_to_lower(char *text);
void text_to_upper(char *text);

// Keys for comparing names. The destination holds as many bytes as the source.
int text_lower_no_blanks(char *destination, const char *source);
int name_match_key(char *destination, const char *source);         // no punctuation either
int name_match_key_nozeros(char *destination, const char *source); // "Mode 01" becomes "mode1"

int text_remove_dashes_blanks(char *text);
int text_remove_underscores(char *text);
int text_remove_control_chars(char *text); // removes everything that isn't ASCII, too
int text_keep_number_chars(char *text);    // digits and "."
int text_quotes_to_apostrophes(char *text);
int text_to_file_name_chars(char *text);   // "*", "/", "\" and "_" become "-"
char *text_remove_blanks(char *text);      // the old end of the text
int text_is_number_list(const char *text); // 1 when it holds only digits, "," and "."
