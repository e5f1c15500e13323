/** Bundles the page and the bridge script. `buildPage` runs this file in a process of its own. */

import { build } from "vite"
import { inProject } from "./project.ts"

// A shell or a test may have set another value, which would build the slow development version.
process.env.NODE_ENV = "production"

await build({ configFile: inProject("renderer/vite.config.ts"), configLoader: "native", logLevel: "warn" })

await build({
  configFile: false,
  logLevel: "warn",
  build: {
    outDir: inProject("build"),
    emptyOutDir: false,
    lib: {
      entry: inProject("preload/entry.ts"),
      formats: ["iife"],
      name: "tessroBridge",
      fileName: () => "preload.js",
    },
  },
})
