/** The old content goes before the new one comes. */
export async function leaveToTheLeft(content: HTMLElement | null): Promise<void> {
  const isCalm = matchMedia("(prefers-reduced-motion: reduce)").matches
  const leaving = content?.animate(
    { opacity: 0, translate: "-20px" },
    { duration: isCalm ? 0 : 100, easing: "ease-in", fill: "forwards" },
  )
  // Taken away meanwhile, it has left too.
  await leaving?.finished.catch(() => {})
}
