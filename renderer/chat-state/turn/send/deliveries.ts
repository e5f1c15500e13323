/** The last message of each chat that is on its way to the gateway. */
export const deliveries = new Map<string, Promise<void>>()

/** Messages arrive in the order in which they were written, though one with pictures takes longer. */
export function deliverInOrder(sessionKey: string, deliver: () => Promise<void>): Promise<void> {
  const delivery = (deliveries.get(sessionKey) ?? Promise.resolve()).then(deliver)
  deliveries.set(sessionKey, delivery)
  return delivery
}
