import type { BarcodeTemplateElement, BarcodeTemplateV2 } from '../../../../../common/labels/template'

/** What every section of the inspector works on. */
export interface Inspected {
  element: BarcodeTemplateElement
  template: BarcodeTemplateV2
  change: (patch: Partial<BarcodeTemplateElement>) => void
  /** For the child of a text box. */
  inBox?: {
    depth: number
    /** The room that the box gives it; none while it is switched off or not named in the box's line. */
    size?: { width: number; height: number }
    isInline: boolean
    applyFont: () => void
  }
}
