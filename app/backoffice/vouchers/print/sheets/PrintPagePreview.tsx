/*
 * Shows one sheet of a print job in an inert iframe of the full page size and shrinks it by CSS.
 * The box around it has the proportions of the page, so one factor taken from its width fits the
 * height too.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { documentOf, type PrintJob, sizeInPixels } from './printJob'

/** A page as it will be printed: laid out at its true size, and scaled to the room that it has. */
export function PrintPagePreview({ job, number }: { job: PrintJob; number: number }) {
  const { width, height } = sizeInPixels(job)
  // Pages count from 1, and a number past the end gives an empty page. The memo spares building
  // the sheet again whenever the scale changes.
  const html = useMemo(
    () => documentOf(job, `${job.sheets[number - 1]?.() ?? ''}<style>html{overflow:hidden}</style>`),
    [job, number],
  )
  const room = useRef<HTMLDivElement>(null)
  // Stands only until the observer first reports a width.
  const [scale, setScale] = useState(0.5)

  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => entry && setScale(entry.contentRect.width / width))
    if (room.current) observer.observe(room.current)
    return () => observer.disconnect()
  }, [width])

  return (
    <figure className="grid gap-1.5">
      <figcaption className="text-xs text-muted">
        Page {number} of {job.sheets.length}
      </figcaption>
      <div
        ref={room}
        className="relative overflow-hidden rounded-small ring-1 ring-line"
        style={{ aspectRatio: width / height }}
      >
        <iframe
          title={`Voucher page ${number}`}
          sandbox="allow-same-origin"
          srcDoc={html}
          inert
          className="absolute max-w-none origin-top-left"
          style={{ width, height, scale }}
        />
      </div>
    </figure>
  )
}
