/**
 * Returns a function that imports a module once, on first use. It is for events, which arrive by the hundred: at each
 * `import()`, the bundler's helper searches the whole document.
 */
export function loadOnce<Module>(load: () => Promise<Module>): () => Promise<Module> {
  let module: Module | undefined
  return async () => {
    module ??= await load()
    return module
  }
}
