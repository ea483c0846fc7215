/*
 * Fills the table of framebuffer functions from the OpenGL context that is current on the calling
 * thread, and reports whether all of them were found.
 */
#include "sceniva/render/batch/framebuffer_functions.h"

#include "engine/foundation/host/host.h"

#include <QByteArray>

namespace
{

// Looks a function up under its name as an extension, or else under its later one.
template <typename Function>
bool lookUp(const QOpenGLContext &context, const QByteArray &name, Function &function)
{
    function = reinterpret_cast<Function>(context.getProcAddress(name + "EXT"));
    if (!function) {
        function = reinterpret_cast<Function>(context.getProcAddress("gl" + name));
    }
    if (!function) {
        host_log_file_error("Couldn't get address of %s.", name.constData());
    }
    return function;
}

} // namespace

bool FramebufferFunctions::resolve()
{
    const QOpenGLContext *context = QOpenGLContext::currentContext();
    // Without a current context nothing is looked up, and ok and the pointers keep their earlier
    // values.
    if (!context) {
        return false;
    }
    ok = lookUp(*context, "FramebufferTexture2D", framebufferTexture2D);
    // Unlike &&, this operator still runs the lookup after a failure, so each missing function is
    // logged.
    ok &= lookUp(*context, "GenFramebuffers", genFramebuffers);
    ok &= lookUp(*context, "DeleteFramebuffers", deleteFramebuffers);
    ok &= lookUp(*context, "BindFramebuffer", bindFramebuffer);
    ok &= lookUp(*context, "IsFramebuffer", isFramebuffer);
    ok &= lookUp(*context, "BlitFramebuffer", blitFramebuffer);
    return ok;
}
