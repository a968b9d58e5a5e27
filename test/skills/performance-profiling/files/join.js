/**
 * Adds the customer's name to a copy of each order; without a match the name is undefined.
 */
export const joinCustomers = (orders, customers) =>
  orders.map((order) => ({ ...order, name: customers.find(({ id }) => id === order.customer)?.name }))
