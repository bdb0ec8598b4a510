/*
 * Keeps track of the label design picked last and holds a warning when the next one has another
 * page size. The caller reports each added design through noteAdded and shows `change` until it is
 * closed.
 */
import { useState } from 'react'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'

interface PageSize {
  width: number
  height: number
}

export interface PageSizeChange {
  from: PageSize
  to: PageSize
  template: BarcodeTemplateV2
}

function getTemplatePageSize(template: BarcodeTemplateV2 | undefined): PageSize | null {
  // A missing size becomes NaN, or 0 from null; both fail the check, so no warning comes from an
  // unknown size.
  const [width, height] = [Number(template?.page_width), Number(template?.page_height)]
  return [width, height].every(mm => Number.isFinite(mm) && mm > 0) ? { width, height } : null
}

function detectPageSizeChange(last: BarcodeTemplateV2 | undefined, template: BarcodeTemplateV2) {
  const [from, to] = [getTemplatePageSize(last), getTemplatePageSize(template)]
  return from && to && (from.width !== to.width || from.height !== to.height) ? { from, to, template } : null
}

/** The roll in the printer is taken to fit the design that was picked last, also when that is no longer chosen. */
export function usePageSizeWarning(chosen: readonly BarcodeTemplateV2[]) {
  const [last, setLast] = useState<BarcodeTemplateV2>()
  const [change, setChange] = useState<PageSizeChange | null>(null)
  // Set during render, which React allows here because the check on `last` stops a loop.
  if (!last && chosen.length > 0) setLast(chosen.at(-1))
  return {
    change,
    close: () => setChange(null),
    noteAdded(template: BarcodeTemplateV2) {
      setChange(detectPageSizeChange(last, template))
      setLast(template)
    },
  }
}
