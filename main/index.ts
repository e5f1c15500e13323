import "../shell/import-resolve-hook.ts"

const { launch } = await import("./core/startup/launch.ts")
await launch()
