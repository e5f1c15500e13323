/** The latest delivery to the gateway, by session key. */
export const deliveries = new Map<string, Promise<void>>()

/** Sends a chat's messages one at a time (a queue): one with images takes longer, and the next must not overtake it. */
export function deliverInOrder(sessionKey: string, deliver: () => Promise<void>): Promise<void> {
  const delivery = (deliveries.get(sessionKey) ?? Promise.resolve()).then(deliver)
  deliveries.set(sessionKey, delivery)
  return delivery
}
