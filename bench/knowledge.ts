import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { HostBridge } from "../common/bridge.ts"
import { startApplication } from "../tests/start-application.ts"
import { timeSteps } from "./measure/time-steps.ts"

export const name = "The knowledge base with 5,000 notes"

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  writeNotes(join(home, ".brantlix/knowledge"))
  const application = await startApplication(home)
  const { page } = application
  const rows = page.getByTestId("knowledge-file")
  const { lines, measure } = timeSteps(page)
  try {
    // Waits for the application's own start, which is measured elsewhere.
    await page.waitForTimeout(2000)
    await measure("opening the page", async () => {
      await page.getByTestId("sidebar-new-chat").click()
      await page.getByTestId("sidebar-nav-knowledge").click()
      await rows.first().waitFor()
    })
    await measure("opening a note", async () => {
      const note = rows.nth(Math.floor(Math.random() * 8))
      await note.click()
      await page
        .getByRole("heading", { level: 2, name: await note.locator("span span").first().innerText() })
        .waitFor()
    })
    await measure("typing a search", async () => {
      await page.getByRole("searchbox").fill("")
      await page.getByRole("searchbox").pressSequentially("note 4321")
      await page.getByTestId("knowledge-file").getByText("Note 4321").waitFor()
    })
    await measure("finding what a Chinese question is about", () => page.evaluate(searchTerms))
  } finally {
    await application.quit()
  }
  return lines.join("\n")
}

function writeNotes(vault: string): void {
  for (let number = 0; number < 5000; number++) {
    const folder = join(vault, `Folder ${number % 50}`)
    mkdirSync(folder, { recursive: true })
    writeFileSync(
      join(folder, `Note ${number}.md`),
      `# Note ${number}\n\n${`Line ${number} says little. `.repeat(80)}`,
    )
  }
}

/**
 * Runs in the page. Searches for 84 terms: a prompt of twenty Chinese characters without whitespace has about as many.
 */
function searchTerms(): Promise<unknown> {
  const { tessro } = globalThis as unknown as { tessro: HostBridge }
  const queries = Array.from({ length: 84 }, (_, piece) =>
    String.fromCharCode(0x4e00 + piece, 0x4e01 + piece),
  )
  return tessro.hostInvoke({ id: "1", module: "knowledge", action: "searchAll", payload: { queries } })
}
