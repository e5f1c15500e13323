/** The first line of a card, which says where its content comes from. */
export const OriginLine = ({ text }: { text: string }) => (
  <p title={text} className="truncate px-3.5 py-2 text-[12px] text-faint">
    {text}
  </p>
)
