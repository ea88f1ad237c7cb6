#include "nfmenuguilib/items/NfMenuAsync.h"

#include <algorithm>

namespace nfgui {
namespace {

constexpr int kKindsThatShow[] = {NfKind::Changed,         NfKind::ClientChanged,   NfKind::GrayChanged,
                                  NfKind::ModifiedChanged, NfKind::ListChanged,     NfKind::TitleChanged,
                                  NfKind::ColourChanged,   NfKind::ProtectedChanged};

}  // namespace

CNfMenuAsync::CNfMenuAsync(std::function<void()> onParameterChangedInGui)
    : watch_(
          [handler = std::move(onParameterChangedInGui)](CNfParameter&, int kind) {
              if (std::ranges::count(kKindsThatShow, kind) > 0) handler();
          },
          "CNfMenuAsync") {}

}  // namespace nfgui
