/** What a customer saves, in percent. */
export const discountFor = (customer) => (customer.orders > 10 ? 10 : 0)
