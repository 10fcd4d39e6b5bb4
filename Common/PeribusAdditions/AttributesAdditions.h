#pragma once

#include "Peribus/HIDAttributes.h"

/// Records of devices and elements made from what older documents hold and from element types.

class ElementType;

/// From the descriptors that older documents hold in place of records. Null, after a line in the log, when
/// that is none.
std::shared_ptr<HIDDeviceAttributes> deviceAttributesWithDescriptor(const QVariantMap &descriptor);
std::shared_ptr<HIDElementAttributes> elementAttributesWithDescriptor(const QVariantMap &descriptor);
/// The dictionaries of these records; empty when the descriptor is none.
QVariantMap deviceAttributesDictionaryWithDescriptor(const QVariantMap &descriptor);
QVariantMap elementAttributesDictionaryWithDescriptor(const QVariantMap &descriptor);

/// The dictionary that the record of a device's control has, for the pasteboard and for new blocks.
QVariantMap attributesDictionaryWithElementType(const ElementType &elementType,
                                                const HIDDeviceAttributes &device);

/// The record with all that the element type says of the element. Without an element type its cookie is 0.
std::shared_ptr<HIDElementAttributes> attributesByApplyingElementType(const HIDElementAttributes &attributes,
                                                                      const ElementType *elementType);
