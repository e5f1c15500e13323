export const ProgressBar = ({ label, percent }: { label: string; percent: number }) => (
  <div className="pr-[14px] pb-[16px] pl-[66px]">
    <div aria-hidden className="flex justify-between text-[13px] text-muted">
      <span>{label}</span>
      <span className="tabular-nums">{percent}%</span>
    </div>
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
      className="mt-[6px] h-[4px] overflow-hidden rounded-full bg-hover"
    >
      <div
        className="h-full rounded-full bg-accent transition-[width] duration-300"
        style={{ width: `${percent}%` }}
      />
    </div>
  </div>
)
