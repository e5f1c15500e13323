import { launch } from "./core/startup/launch.ts"

await launch()
