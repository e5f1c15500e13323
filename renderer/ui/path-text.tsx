/**
 * The path of a file in one line. If it is too long, its beginning is cut off, since the names of the files are at the
 * end: an ellipsis stands where the text ends, and from right to left that is on the left.
 */
export const PathText = ({ path }: { path: string }) => (
  <span className="truncate font-mono text-[12px] [direction:rtl]">
    <bdi dir="ltr" title={path}>
      {path}
    </bdi>
  </span>
)
