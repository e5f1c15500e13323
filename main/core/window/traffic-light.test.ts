import { expect, test } from "vitest"
import { trafficLightPosition } from "./traffic-light.ts"

test.each([
  [false, "24.1.0", { x: 7, y: 6 }],
  [true, "24.1.0", { x: 8, y: 8 }],
  [false, "25.0.0", { x: 8, y: 7 }],
])(
  "the position of the window buttons on macOS (collapsed: %s, Darwin %s)",
  (collapsed, release, position) => {
    expect(trafficLightPosition(collapsed, release)).toEqual(position)
  },
)
