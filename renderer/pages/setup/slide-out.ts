/** Moves the old content out to the left. Resolves when the new content can appear. */
export async function slideOut(content: HTMLElement | null): Promise<void> {
  const prefersReducedMotion = matchMedia("(prefers-reduced-motion: reduce)").matches
  const leaving = content?.animate(
    { opacity: 0, translate: "-20px" },
    { duration: prefersReducedMotion ? 0 : 100, easing: "ease-in", fill: "forwards" },
  )
  // A cancelled animation rejects, but the old content is gone then, too.
  await leaving?.finished.catch(() => {})
}
