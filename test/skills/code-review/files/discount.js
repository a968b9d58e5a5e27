/** The part of the price that a customer saves. */
export const discountFor = (customer) => (customer.orders > 10 ? 0.1 : 0)
