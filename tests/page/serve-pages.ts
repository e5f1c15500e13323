import { globSync, mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { build, preview } from "vite"
import type { TestProject } from "vitest/node"
import { inProject } from "../../scripts/project.ts"

declare module "vitest" {
  interface ProvidedContext {
    pages: string
  }
}

/**
 * Builds the pages with the fake bridge. A development server would take seconds to load a page, and each test loads
 * one.
 */
export default async function servePages(project: TestProject) {
  const outDir = mkdtempSync(join(tmpdir(), "tessro-pages-"))
  const configFile = inProject("renderer/vite.config.ts")
  await build({
    configFile,
    mode: "test",
    logLevel: "error",
    build: { outDir, minify: false, rolldownOptions: { input: globSync(inProject("renderer/*.html")) } },
  })
  const server = await preview({ configFile, logLevel: "error", build: { outDir }, preview: { port: 0 } })
  project.provide("pages", server.resolvedUrls!.local[0]!)
  return async () => {
    await server.close()
    rmSync(outDir, { recursive: true, force: true })
  }
}
