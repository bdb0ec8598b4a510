/*
 * Draws the guide's section on card design: a sample card, a list of points and, when a handler is
 * given, a button that leads to printing. The sample is plain markup in which only the store name
 * varies.
 */
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { barcode, grid, image, mail, scan } from '../../../ui/controls/icons'
import { type Point, Points } from './Points'

/**
 * Points uses the titles as list keys, so no two may be equal.
 */
const POINTS: Point[] = [
  [image, 'Your logo', 'Add it to the card, and let its plain background be removed.'],
  [scan, 'Scans at first try', 'Every voucher carries its code for the scanner, and in letters for typing.'],
  [mail, 'Envelopes', 'Print one with ribbons and a bow on the "Envelope" tab.'],
  [grid, 'Six cards to a sheet', 'Arrange them in "Print layout settings".'],
]

/**
 * An empty store name shows 'YOUR BUSINESS', which also covers the case that the default in
 * GiftVouchersGuideModal lets through.
 */
export function CardDesign({ storeName, onOpenPrint }: { storeName: string; onOpenPrint?: () => void }) {
  // The amount, the code and both code symbols are fixed samples; nothing is generated from a
  // voucher. A long store name is cut short, while 'GIFT VOUCHER' beside it keeps its full width.
  return (
    <>
      <figure className="grid w-full max-w-84 grid-cols-1 gap-1.5 justify-self-center text-sm">
        <div className="grid grid-cols-1 gap-2 rounded-card border border-accent bg-accent/10 p-4">
          <p className="flex justify-between gap-3">
            <strong className="truncate font-semibold">{storeName || 'YOUR BUSINESS'}</strong>
            <span className="shrink-0 tracking-wider">GIFT VOUCHER</span>
          </p>
          <p>
            VALUE <strong className="block text-xl font-semibold">Rs. 5,000</strong>
          </p>
          <p className="flex items-center gap-2">
            <Icon of={barcode} size={28} />
            <code className="mr-auto">GV-8241-9920-1412</code>
            <Icon of={grid} size={28} />
          </p>
        </div>
        <figcaption className="text-center text-muted">
          A sample card, to hand over in its gift envelope
        </figcaption>
      </figure>
      <Points title="Branding, Layouts & Presentation" points={POINTS} />
      {onOpenPrint && (
        <Button variant="quiet" className="justify-self-start" onClick={onOpenPrint}>
          Go to Print & Design Settings
        </Button>
      )}
    </>
  )
}
