import { expect, test } from "vitest"
import type { PageRoute } from "../routes.tsx"
import { shownNavEntries } from "./nav-entries.ts"

const page = () => null
const routes: PageRoute[] = [
  { path: "/settings/*", page },
  { path: "/", page },
  { path: "/cron", page },
  { path: "/dreams", page, devModeOnly: true },
]

test("an entry is shown at its place when its page is there and open to the user", () => {
  const paths = (devMode: boolean) => shownNavEntries(routes, devMode).map(({ to }) => to)
  expect(paths(false)).toEqual(["/cron", "/settings"])
  expect(paths(true)).toEqual(["/cron", "/settings", "/dreams"])
})
