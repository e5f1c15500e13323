import { launch } from "./core/startup/launch.ts"

launch()
