import type { Model } from "./model.ts"
import { roomOf } from "./ollama/room.ts"

/**
 * The shortest texts that a model refused as too long, in tokens: few settings tell how much it takes, and some are
 * wrong. Forgotten with the end of this program.
 */
const refused = new Map<string, number>()

const nameOf = ({ provider, id }: Model) => `${provider}/${id}`

/** How many tokens fit into one request, as far as that is known. */
export const windowOf = (model: Model): number =>
  Math.min(model.contextWindow || Infinity, refused.get(nameOf(model)) ?? Infinity, roomOf(model) ?? Infinity)

export const noteRefused = (model: Model, tokens: number) =>
  void refused.set(nameOf(model), Math.min(tokens, windowOf(model)))

/** Estimated: code has about one for three bytes, and so has Chinese. English prose takes fewer. */
export const tokensIn = (text: string) => Math.ceil(Buffer.byteLength(text) / 3)
