import { registerHooks } from "node:module"

const project = new URL("..", import.meta.url).href
const names = /^\.\.?\/.+\.ts$/

/**
 * The project's files name each other exactly, so nothing has to be looked up on the disk to know which file is
 * meant. At a start that saves some 50 ms. Only what is imported after this module gains by it.
 */
registerHooks({
  resolve(specifier, context, next) {
    const { parentURL } = context
    if (!names.test(specifier) || !parentURL?.startsWith(project) || parentURL.includes("/node_modules/"))
      return next(specifier, context)
    return { url: new URL(specifier, parentURL).href, format: "module-typescript", shortCircuit: true }
  },
})
