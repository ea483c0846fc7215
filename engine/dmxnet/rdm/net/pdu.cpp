#include "engine/dmxnet/rdm/net/pdu.h"

#include <algorithm>

#include "engine/dmxnet/sacn/sacn.h"

AcnWriter &AcnWriter::number(uint64_t value, int size)
{
    while (size--)
        bytes.push_back(uint8_t(value >> 8 * size));
    return *this;
}

AcnWriter &AcnWriter::data(AcnBytes more)
{
    bytes.insert(bytes.end(), more.begin(), more.end());
    return *this;
}

AcnWriter &AcnWriter::zeros(int count)
{
    bytes.resize(bytes.size() + size_t(count));
    return *this;
}

std::vector<uint8_t> AcnWriter::pdu() const
{
    return AcnWriter().number(ACN_PDU_FLAGS, 1).number(ACN_PDU_HEADER + bytes.size(), 2).data(bytes).bytes;
}

std::vector<uint8_t> acn_root_pdu(uint32_t vector, AcnBytes data)
{
    return AcnWriter().number(vector, 4).data(acn_read_cid(sacn_cid())).data(data).pdu();
}

AcnCid acn_read_cid(const uint8_t *at)
{
    AcnCid cid;
    std::copy_n(at, cid.size(), cid.begin());
    return cid;
}
