/*
 * Shows a sheet in a sandboxed iframe as a strip of scaled pages that snaps sideways. Once the
 * frame has loaded, one effect writes the styles and an empty box for each page into its document,
 * then a timer fills the boxes near the scroll position. The buttons and dots follow the page that
 * this timer last measured, so turning by hand and by button lead to the same state. Zoom comes
 * from the width of the frame, and a change of zoom or sheet rebuilds the strip from its first
 * page.
 */
import { useEffect, useRef, useState } from 'react'
import { IconButton } from '../../../../ui/controls/IconButton'
import { back, forward } from '../../../../ui/controls/icons'
import { Dot } from '../../../../ui/controls/State'
import { fitTexts } from '../../sheets/fitTexts'
import { sheetDocument } from '../../sheets/printSheet'
import { generateLabelPageCSS, pageCountOf, pageHtml, type Sheet } from '../../sheets/sheet'

/**
 * CSS fixes 96 px to the inch of 25.4 mm, so 210 mm of paper are about 794 px.
 */
const PX_PER_MM = 96 / 25.4
const GAP_PX = 28
const MOST_DOTS = 12
const EMPTY_DOCUMENT = sheetDocument('Print layout preview')

/** The pages side by side. Scaled, not zoomed, so that lines break as they will on paper. */
const generatePreviewCSS = (widthPx: number, heightPx: number, zoom: number) =>
  `html{overflow:auto hidden;scroll-snap-type:x mandatory;scrollbar-width:none}
  body{display:flex;gap:${GAP_PX}px;width:max-content;padding:16px calc(50vw - ${widthPx / 2}px);background:#cbd5e1}
  body>div{width:${widthPx}px;height:${heightPx}px;overflow:clip;background:#fff;box-shadow:0 2px 10px #0004;scroll-snap-align:center}
  .page{transform:scale(${zoom});transform-origin:0 0}`

/** The sheet as it will be printed. Its frame runs no scripts, and only the pages around the one in view are drawn. */
export function SheetPreview({ sheet, title }: { sheet: Sheet; title: string }) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [paper, setPaper] = useState<Document | null>(null)
  const [frameWidth, setFrameWidth] = useState(500)
  const [inView, setInView] = useState(0)
  const count = pageCountOf(sheet)
  // A sheet can shrink while inView still points further on: with 3 pages left and inView at 5,
  // page is 2.
  const page = Math.min(inView, count - 1)
  // The 44 px leave a margin beside the page. A frame of 500 px and a portrait sheet give 456 /
  // 793.7, about 0.57.
  const zoom = Math.min(0.95, Math.max(0.25, (frameWidth - 44) / (sheet.layout.widthMm * PX_PER_MM)))
  const [widthPx, heightPx] = [
    sheet.layout.widthMm * PX_PER_MM * zoom,
    sheet.layout.heightMm * PX_PER_MM * zoom,
  ]
  // From the left edge of one page to that of the next. The side padding centres the first page at
  // scroll position 0, so position divided by step is the page index.
  const stepPx = widthPx + GAP_PX

  useEffect(() => {
    // Widths of 100 px or less are ignored, so a collapsed frame keeps its last zoom.
    const observer = new ResizeObserver(
      ([box]) => box && box.contentRect.width > 100 && setFrameWidth(box.contentRect.width),
    )
    if (frame.current) observer.observe(frame.current)
    return () => observer.disconnect()
  }, [])

  useEffect(() => {
    if (!paper) return
    // The strings become text in the style element. The preview rules come second because they
    // override page rules of equal weight, such as the body background.
    paper
      .getElementById('sheet')
      ?.replaceChildren(generateLabelPageCSS(sheet), generatePreviewCSS(widthPx, heightPx, zoom))
    paper.body.innerHTML = '<div></div>'.repeat(count)
    paper.documentElement.scrollLeft = 0
    function drawInView() {
      if (!paper) return
      const index = Math.round(paper.documentElement.scrollLeft / stepPx)
      setInView(index)
      for (const near of [index, index + 1, index - 1]) {
        // Before the first and after the last page there is no box. A box with content was drawn
        // since the last rebuild and is left alone.
        const place = paper.body.children[near]
        if (!place || place.firstChild) continue
        place.innerHTML = pageHtml(sheet, near)
        void fitTexts(place)
      }
    }
    drawInView()
    // Not every browser tells of events in a frame without scripts.
    const timer = setInterval(drawInView, 150)
    return () => clearInterval(timer)
  }, [paper, sheet, count, widthPx, heightPx, zoom, stepPx])

  const turnTo = (index: number) =>
    paper?.documentElement.scrollTo({ left: index * stepPx, behavior: 'smooth' })

  return (
    <div className="grid grid-cols-1 gap-2">
      <div className="flex flex-wrap items-center gap-1 text-sm">
        <h3 className="mr-auto font-semibold">{title}</h3>
        <IconButton
          name="Previous page"
          icon={back}
          size="sm"
          disabled={page === 0}
          onClick={() => turnTo(page - 1)}
        />
        <span className="tabular-nums">
          Page {page + 1} / {count}
        </span>
        <IconButton
          name="Next page"
          icon={forward}
          size="sm"
          disabled={page === count - 1}
          onClick={() => turnTo(page + 1)}
        />
      </div>
      <iframe
        ref={frame}
        title="Print layout preview"
        sandbox="allow-same-origin"
        srcDoc={EMPTY_DOCUMENT}
        className="w-full rounded-control"
        height={Math.max(300, Math.round(heightPx) + 32)}
        onLoad={event => setPaper(event.currentTarget.contentDocument)}
      />
      <div className="flex h-2 justify-center gap-1.5">
        {count > 1 &&
          Array.from({ length: Math.min(count, MOST_DOTS) }, (_, index) => (
            <Dot key={index.toString()} tone={index === page ? 'info' : undefined} />
          ))}
      </div>
    </div>
  )
}
