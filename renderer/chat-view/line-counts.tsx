/** How many lines of a file were added and removed. */
export const LineCounts = ({ added, removed }: { added: number; removed: number }) => (
  <span className="flex shrink-0 gap-1.5 font-mono text-[12px] font-normal">
    <span className="text-ok">+{added}</span>
    <span className="text-danger">-{removed}</span>
  </span>
)
