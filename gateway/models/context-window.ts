import { type Model, referenceTo } from "./model.ts"
import { ollamaContextWindow } from "./ollama/find-context-window.ts"

/**
 * The shortest text that each model has rejected as too long, in tokens: few settings know the context window, and some
 * are wrong. Lost when the gateway ends.
 */
const rejectedTokens = new Map<string, number>()

/** Returns the context window in tokens, or Infinity if it is unknown. */
export const contextWindowOf = (model: Model): number =>
  Math.min(
    model.contextWindow || Infinity,
    rejectedTokens.get(referenceTo(model)) ?? Infinity,
    ollamaContextWindow(model) ?? Infinity,
  )

export const recordRejectedTokens = (model: Model, tokens: number) =>
  void rejectedTokens.set(referenceTo(model), Math.min(tokens, contextWindowOf(model)))

/** Estimates the tokens of a text: one is about three bytes of code or Chinese, and more of English prose. */
export const estimateTokens = (text: string) => Math.ceil(Buffer.byteLength(text) / 3)
