import { registerHooks } from "node:module"

const project = new URL("..", import.meta.url).href
const names = /^\.\.?\/.+\.ts$/

/**
 * Resolves imports between the project's files without searching the disk, since they always name the exact file. This
 * saves some 50 ms at a start, but only for modules that are imported after this one.
 */
registerHooks({
  resolve(specifier, context, next) {
    const { parentURL } = context
    if (!names.test(specifier) || !parentURL?.startsWith(project) || parentURL.includes("/node_modules/"))
      return next(specifier, context)
    return { url: new URL(specifier, parentURL).href, format: "module-typescript", shortCircuit: true }
  },
})
