import type { Feature } from "../feature.ts"

export const plugins: Feature = {
  name: "plug-ins",
  start: async () => (await import("./load-plugins.ts")).loadPlugins(),
}
