#pragma once

#include "Peribus/HIDAttributes.h"

/// Records of devices and elements made from element types and from what older documents hold.

class ElementType;

std::shared_ptr<HIDElementAttributes>
elementAttributesWithElementType(const ElementType &elementType, std::shared_ptr<HIDDeviceAttributes> device);

/// The record with all that the element type says of the element. Without an element type its cookie is 0.
std::shared_ptr<HIDElementAttributes> attributesByApplyingElementType(const HIDElementAttributes &attributes,
                                                                      const ElementType *elementType);

/// The dictionaries of records, from the descriptors that older documents have in their place. Empty, after a
/// line in the log, when the descriptor is none.
QVariantMap deviceAttributesDictionaryWithDescriptor(const QVariantMap &descriptor);
QVariantMap elementAttributesDictionaryWithDescriptor(const QVariantMap &descriptor);

/// From the oldest documents, where blocks have the keys of the device and of the element among their own.
/// Null when these don't name a device.
std::shared_ptr<HIDElementAttributes> elementAttributesWithBlockDictionary(const QVariantMap &block);
