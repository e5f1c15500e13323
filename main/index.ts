import "../shell/quick-imports.ts"

const { launch } = await import("./core/startup/launch.ts")
await launch()
