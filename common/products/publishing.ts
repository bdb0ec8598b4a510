/** Said by the device before it asks, and by the server when it is asked all the same. */
export const NO_PHOTO_TO_PUBLISH =
  'Please add a product photo before publishing to the shopfront. Customers need to see what they are buying.'
