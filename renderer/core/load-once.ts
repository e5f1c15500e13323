/**
 * Returns a function that imports a module on first use. Once the module is loaded, there is no other `import()`:
 * events arrive by the hundred, and at each `import()` the bundler's helper searches the whole document.
 */
export function loadOnce<Module>(load: () => Promise<Module>): () => Promise<Module> {
  let module: Module | undefined
  return async () => {
    module ??= await load()
    return module
  }
}
