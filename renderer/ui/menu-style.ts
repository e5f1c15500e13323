/** The style of all lists that open over the page: selects and dropdown menus. */
export const menuPanel =
  "z-50 max-w-96 overflow-y-auto rounded-lg border border-line bg-surface p-1 text-[13px] text-ink shadow-card data-[state=open]:animate-pop-in data-[state=closed]:animate-pop-out"

export const menuItem =
  "relative flex min-h-[28px] items-center gap-2 rounded-md px-2 py-1 outline-none select-none data-highlighted:bg-hover data-highlighted:active:bg-press data-disabled:opacity-45"

export const menuLabel = "px-2 pt-1.5 pb-1 text-[12px] text-faint select-none"
