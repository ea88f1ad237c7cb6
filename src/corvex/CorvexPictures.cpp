#include "corvex/CorvexPictures.h"

#include <span>
#include <string_view>
#include <utility>

#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/tree/base/NfHoldings.h"
#include "platform/files/EmbeddedFile.h"

std::span<const platform::EmbeddedFile> GetProductPictureFiles();

void AddProductPictures(CNfModelHoldings& tree) {
    constexpr std::pair<std::string_view, NfBitmapId> kIds[] = {{"product.png", kNfBitmapProductPicture},
                                                                {"logo.png", kNfBitmapProductLogo},
                                                                {"device.png", kNfBitmapDeviceIcon}};
    for (const platform::EmbeddedFile& file : GetProductPictureFiles())
        for (const auto& [name, id] : kIds)
            if (name == file.name) tree.AddBitmap(id, file.bytes.data(), static_cast<int>(file.bytes.size()));
}
