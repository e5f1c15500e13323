import { createHash } from "node:crypto"
import { appendFileSync, globSync, readFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import tailwindcss from "@tailwindcss/vite"
import react from "@vitejs/plugin-react"
import { defineConfig, type Plugin } from "vite"

/** Loads a simulated main process into pages in an ordinary browser, which have no real one. */
const fakeBridge: Plugin = {
  name: "fake-bridge",
  apply: (_, { command, mode }) => command === "serve" || mode === "test",
  transformIndexHtml: {
    order: "pre",
    handler: () => [
      { tag: "script", attrs: { type: "module", src: "/dev/fake-bridge.ts" }, injectTo: "head-prepend" },
    ],
  },
}

/**
 * Adds a Content Security Policy: the built page runs only its own scripts, whatever text gets into it (XSS). The
 * inline script is allowed by its hash. Frames whose document has no URL of its own inherit this policy.
 */
const scriptPolicy: Plugin = {
  name: "script-policy",
  apply: "build",
  transformIndexHtml: {
    order: "post",
    handler(html) {
      const inline = [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(
        ([, script]) => `'sha256-${createHash("sha256").update(script!).digest("base64")}'`,
      )
      const content = `script-src 'self' 'wasm-unsafe-eval' ${inline.join(" ")}; worker-src 'self' blob:`
      const attrs = { "http-equiv": "Content-Security-Policy", content }
      return [{ tag: "meta", attrs, injectTo: "head-prepend" }]
    },
  },
}

const pdfPackage = dirname(fileURLToPath(import.meta.resolve("pdfjs-dist/package.json")))

/** Without these files, the PDF viewer omits Japanese and Chinese text, and some images. */
const pdfResources: Plugin = {
  name: "pdf-resources",
  configureServer({ middlewares }) {
    middlewares.use((request, _response, next) => {
      request.url = request.url?.replace(/^\/pdf\//, `/@fs${pdfPackage}/`)
      next()
    })
  },
  generateBundle() {
    for (const file of globSync("{cmaps,standard_fonts,wasm}/*", { cwd: pdfPackage })) {
      this.emitFile({ type: "asset", fileName: `pdf/${file}`, source: readFileSync(join(pdfPackage, file)) })
    }
  },
}

const licenseFile = "licenses.md"

/** Vite's list of licenses lacks fonts, and packages that run only in workers. */
const furtherLicenses: Plugin = {
  name: "further-licenses",
  apply: "build",
  writeBundle({ dir }) {
    for (const name of ["@e965/xlsx", "@fontsource-variable/inter"]) {
      const file = join(import.meta.dirname, "../node_modules", name, "LICENSE")
      appendFileSync(join(dir!, licenseFile), `\n## ${name}\n\n${readFileSync(file, "utf8")}`)
    }
  },
}

export default defineConfig({
  root: fileURLToPath(new URL(".", import.meta.url)),
  plugins: [react(), tailwindcss(), fakeBridge, scriptPolicy, pdfResources, furtherLicenses],
  // The only format in which workers can load a part of their code on demand.
  worker: { format: "es" },
  build: {
    outDir: "../build/page",
    emptyOutDir: true,
    target: "chrome120",
    chunkSizeWarningLimit: 4000,
    // Most packages may only be passed on with their license, and bundling removes it.
    license: { fileName: licenseFile },
  },
})
