/** A message in the middle of an area that has nothing to show. */
export const EmptyMessage = ({ title, text }: { title?: string; text: string }) => (
  <div className="flex h-full flex-col items-center justify-center gap-1 px-6 text-center text-[13px] text-muted">
    {title && <p className="font-medium text-ink">{title}</p>}
    <p className="max-w-80 text-balance">{text}</p>
  </div>
)
