import { Skeleton } from "./skeleton.tsx"

/** Rows of a card whose content is still loading. */
export function SkeletonRows({ count = 2 }: { count?: number }) {
  return Array.from({ length: count }, (_, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same.
    <div key={index} className="flex items-center justify-between gap-4 p-3.5">
      <div className="min-w-0 flex-1 space-y-2">
        <Skeleton className="h-[14px] w-36 max-w-full" />
        <Skeleton className="h-[12px] w-64 max-w-full" />
      </div>
      <Skeleton className="h-[27px] w-24" />
    </div>
  ))
}
