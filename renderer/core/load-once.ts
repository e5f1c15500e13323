/**
 * For what is loaded with the first event that needs it. Events come by the hundred, and each `import()` has the
 * bundler's helper look through the whole page.
 */
export function loadOnce<Module>(load: () => Promise<Module>): () => Promise<Module> {
  let module: Module | undefined
  return async () => {
    module ??= await load()
    return module
  }
}
