/*
 * Draws a card with a title, a short text and a button that opens the guide of one feature. The
 * `of` prop picks both the wording from `GUIDES` and the modal, and the modal gets a way to open
 * the page that it explains.
 */
import { useState } from 'react'
import { GiftVouchersGuideModal } from '../../backoffice/vouchers/GiftVouchersGuideModal'
import { AddressPrintingGuideModal } from '../../printing/addresses/guide/AddressPrintingGuideModal'
import { Button } from '../../ui/controls/Button'
import { usePage } from '../../ui/page/usePage'

/**
 * The keys are the values that `of` may take, and `SectionItem` compares section ids with the same
 * two. A third key needs its own branch in the drawing below, where everything but 'address' ends
 * at the gift voucher modal.
 */
const GUIDES = {
  address: {
    title: 'A4 Partitions, Courier Boxes & Ink Saving Visualizer',
    text: 'See where a sheet of 2, 4 or 8 labels is cut, how a missing address is filled in and saved, how box numbers go on from one day to the next, and which colour mode saves ink.',
  },
  'gift-vouchers': {
    title: '2-Stage Anti-Theft Lifecycle, Card Designer & POS Redemptions',
    text: 'Follow a voucher from unsold to sold to redeemed, and see how cards and envelopes are styled, how a batch is made for a campaign, and what is left after a part is spent.',
  },
}

/** The way into the guide that a feature brings along. */
export function InteractiveGuide({ of }: { of: keyof typeof GUIDES }) {
  const { openPage } = usePage()
  const [isOpen, setOpen] = useState(false)
  // Both modals share these props. They are drawn even when closed and learn from `isOpen` whether
  // to show.
  const dialog = { isOpen, onClose: () => setOpen(false) }
  return (
    <div className="grid justify-items-start gap-1 rounded-control border border-line p-3 text-sm">
      <p className="text-muted text-xs">INTERACTIVE VISUAL GUIDE</p>
      <h4 className="font-semibold">{GUIDES[of].title}</h4>
      <p className="text-muted">{GUIDES[of].text}</p>
      <Button variant="accent-soft" className="mt-1.5" onClick={() => setOpen(true)}>
        Open Interactive Guide
      </Button>
      {of === 'address' ? (
        <AddressPrintingGuideModal {...dialog} onOpenAddressPrinting={() => openPage('addressPrinting')} />
      ) : (
        <GiftVouchersGuideModal {...dialog} onOpenGiftVouchers={() => openPage('giftVouchers')} />
      )}
    </div>
  )
}
