/** An agent's texts, with everything that a transcript must be able to render. */
export const sampleTexts = [
  "The build fails because `settings.json` is read before it is written. Both happen in **one** function, so the order is easy to turn around.",
  `Here is the change:

\`\`\`ts
export async function saveSettings(settings: Settings): Promise<void> {
  const text = JSON.stringify(settings, null, 2)
  await writeFile(temporaryPath, text)
  await rename(temporaryPath, settingsPath)
}
\`\`\`

A reader now finds either the old file or the new one.`,
  `| File | Lines | Tests |
|---|---:|---|
| \`store.ts\` | 84 | 12 pass |
| \`load-settings.ts\` | 41 | 7 pass |
| \`a-file-with-a-rather-long-name.ts\` | 203 | none yet |`,
  `The mean of the samples is

$$\\bar{x} = \\frac{1}{n} \\sum_{i=1}^{n} x_i$$

and its error shrinks with $\\sqrt{n}$.`,
  `Three things are left:

1. Read the file again after a failed write.
2. Tell the user *which* file it was.
   - with its path
   - and what to do about it
3. Remove the old code.

> Nothing else in the project depends on it.`,
]

export const sampleThoughts = [
  "The test names the wrong folder. I should look at where it is made before changing anything.",
  "Two callers rely on the old order, so the function keeps its name.",
]

export const samplePrompts = [
  "Why does the build fail?",
  "Please add a test for that, and keep it short.",
  "What would it take to read all the files at once instead of one after the other, and would anybody notice the difference?",
  "Continue",
]
