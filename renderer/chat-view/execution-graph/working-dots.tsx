const delays = [0, 150, 300]

export function WorkingDots() {
  return (
    <span aria-hidden className="inline-flex items-end gap-[3px]">
      {delays.map(delay => (
        <span
          key={delay}
          style={{ animationDelay: `${delay}ms` }}
          className="size-[3.5px] animate-bounce rounded-full bg-current opacity-70"
        />
      ))}
    </span>
  )
}
