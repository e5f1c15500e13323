import { fileURLToPath } from "node:url"
import tailwindcss from "@tailwindcss/vite"
import react from "@vitejs/plugin-react"
import { defineConfig, type Plugin } from "vite"

/** Outside the shell there is no main process: the development server's pages get one that lives in the page. */
const fakeBridge: Plugin = {
  name: "fake-bridge",
  apply: "serve",
  transformIndexHtml: () => [
    { tag: "script", attrs: { type: "module", src: "/dev/fake-bridge.ts" }, injectTo: "head-prepend" },
  ],
}

export default defineConfig({
  root: fileURLToPath(new URL(".", import.meta.url)),
  plugins: [react(), tailwindcss(), fakeBridge],
  build: {
    outDir: "../build/page",
    emptyOutDir: true,
    target: "chrome120",
    chunkSizeWarningLimit: 4000,
  },
})
