import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { classes } from '../../../ui/classes'

// Cards have one width, names and sums have any length. What does not fit gets smaller before anything is cut.

const SCALES = [0.93, 0.86, 0.8, 0.73, 0.66, 0.58, 0.5]
const LINES = { 1: 'block truncate', 2: 'line-clamp-2 wrap-anywhere', 3: 'line-clamp-3 wrap-anywhere' }

/** Each box with the width that it was last fitted to. */
const widths = new Map<HTMLElement, number>()
const waiting = new Set<HTMLElement>()
let observer: ResizeObserver | undefined

/** Tall letters reach beyond their line by a few pixels; a line too many is more. */
const overflows = (box: HTMLElement) =>
  box.scrollWidth > box.clientWidth || box.scrollHeight > box.clientHeight + 7

/** All boxes take each step together, so that the page is laid out once for a step and not once for a box. */
function fitWaiting(): void {
  let boxes = [...waiting]
  waiting.clear()
  for (const box of boxes) box.style.fontSize = ''
  for (const box of boxes) widths.set(box, box.clientWidth)
  for (const scale of SCALES) {
    boxes = boxes.filter(box => scale >= Number(box.dataset.smallest) && overflows(box))
    for (const box of boxes) box.style.fontSize = `${scale}em`
  }
}

function fitSoon(boxes: Iterable<HTMLElement>, when: (fit: () => void) => unknown): void {
  const wasIdle = waiting.size === 0
  for (const box of boxes) waiting.add(box)
  if (wasIdle && waiting.size > 0) when(fitWaiting)
}

function watch(box: HTMLElement): () => void {
  if (!observer) {
    observer = new ResizeObserver(reports => {
      const resized = reports
        .map(({ target }) => target)
        .filter(one => one instanceof HTMLElement)
        .filter(one => widths.get(one) !== one.clientWidth)
      fitSoon(resized, requestAnimationFrame)
    })
    document.fonts.addEventListener('loadingdone', () => fitSoon(widths.keys(), requestAnimationFrame))
  }
  observer.observe(box)
  fitSoon([box], queueMicrotask)
  return () => {
    observer?.unobserve(box)
    widths.delete(box)
    waiting.delete(box)
  }
}

interface FitTextProps extends ComponentProps<'span'> {
  /** What stands in it, as a value: it is fitted again when that changes. */
  text: string
  lines?: keyof typeof LINES
  /** The share of the size around it below which it is cut instead. */
  smallest?: number
}

export function FitText({ text, lines = 1, smallest = 0.8, className, children, ...rest }: FitTextProps) {
  const box = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => (box.current ? watch(box.current) : undefined), [text])
  return (
    <span {...rest} ref={box} data-smallest={smallest} className={classes(LINES[lines], className)}>
      {children ?? text}
    </span>
  )
}
