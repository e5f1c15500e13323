import { type DragEvent, useState } from "react"

/**
 * Lets files be dropped anywhere on an element. `isOver` is true while something is dragged over it. `onDrop` must read
 * the data immediately, since it is gone once the event has been handled.
 */
export function useDropZone(onDrop: (dropped: DataTransfer) => void) {
  const [isOver, setOver] = useState(false)
  const consume = (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  // The browser itself inserts dropped text into the input.
  const isText = ({ dataTransfer: { types } }: DragEvent) => types.length > 0 && !types.includes("Files")
  return {
    isOver,
    onDragOver: (event: DragEvent) => {
      if (isText(event)) return
      consume(event)
      setOver(true)
    },
    onDragLeave: (event: DragEvent) => {
      consume(event)
      // Moving between parts of the element doesn't leave it.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
    },
    onDrop: (event: DragEvent) => {
      if (isText(event)) return
      consume(event)
      setOver(false)
      onDrop(event.dataTransfer)
    },
  }
}
