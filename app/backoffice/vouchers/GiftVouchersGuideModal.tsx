/*
 * Shows the voucher guide in a dialog, one section at a time. The chosen section is one state that
 * the numbered footer buttons, the chips and the cards of the first section all set. Ways out of
 * the guide close it before they call the handler of the page around it, and each is offered only
 * if that handler was passed.
 */
import { useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { ChipGroup } from '../../ui/controls/Chip'
import { Icon } from '../../ui/controls/Icon'
import { gift } from '../../ui/controls/icons'
import { Dialog } from '../../ui/layers/Dialog'
import { CardDesign } from './guide/CardDesign'
import { Batches, Lifecycle, Overview, type Section, Security } from './guide/sections'

/**
 * The order matters: the footer numbers its buttons by position, so 'design' at index 2 is step 3.
 * The chips show the same entries by label.
 */
const SECTIONS: { value: Section; label: string }[] = [
  { value: 'overview', label: 'Quick Overview' },
  { value: 'lifecycle', label: '2-Stage Lifecycle (Sell → Spend)' },
  { value: 'design', label: 'Card Design & Envelopes' },
  { value: 'batches', label: 'Bulk Batches & Promos' },
  { value: 'security', label: 'Balances & Offline POS' },
]

interface GuideProps {
  isOpen: boolean
  /**
   * Also called before either way out of the guide, not just by the closing buttons.
   */
  onClose: () => void
  /** For the sample card. */
  storeName?: string
  /** From another page: offers the way to the vouchers. */
  onOpenGiftVouchers?: () => void
  /** From the vouchers' own page: offers the way to printing. */
  onSelectTab?: (tab: 'print') => void
}

/** Stays on its section while it is closed. */
export function GiftVouchersGuideModal(props: GuideProps) {
  // The default replaces only undefined. An empty store name passes through, and CardDesign puts
  // its own text in its place.
  const { isOpen, onClose, storeName = 'Gift Voucher', onOpenGiftVouchers, onSelectTab } = props
  const [section, setSection] = useState<Section>('overview')
  // Returns a handler for a click and runs nothing itself. Closing comes first, so the guide does
  // not stay open over the place it leads to.
  const leaveFor = (go: () => void) => () => {
    onClose()
    go()
  }
  // Without onSelectTab, onOpenPrint is undefined too, and CardDesign then leaves out its button.
  return (
    <Dialog
      open={isOpen}
      size="lg"
      closeName="Close guide"
      onClose={onClose}
      title={
        <span className="flex items-center gap-2">
          <Icon of={gift} size={22} className="text-accent-ink" />
          How Gift Vouchers Work in Tavro
        </span>
      }
      footer={
        <>
          <div className="mr-auto flex gap-1">
            {SECTIONS.map(({ value: id }, position) => (
              <Button
                key={id}
                size="sm"
                variant={id === section ? 'accent-soft' : 'ghost'}
                title={`Go to step ${position + 1}`}
                aria-current={id === section ? 'step' : undefined}
                onClick={() => setSection(id)}
              >
                {position + 1}
              </Button>
            ))}
          </div>
          {onOpenGiftVouchers && (
            <Button variant="quiet" onClick={leaveFor(onOpenGiftVouchers)}>
              Go to Gift Vouchers
            </Button>
          )}
          <Button onClick={onClose}>Got it!</Button>
        </>
      }
    >
      <ChipGroup label="Sections of the guide" options={SECTIONS} value={section} onChange={setSection} />
      <div className="grid min-h-100 grid-cols-1 content-start gap-3 pt-4">
        {section === 'overview' && <Overview onOpen={setSection} />}
        {section === 'lifecycle' && <Lifecycle />}
        {section === 'design' && (
          <CardDesign
            storeName={storeName}
            onOpenPrint={onSelectTab && leaveFor(() => onSelectTab('print'))}
          />
        )}
        {section === 'batches' && <Batches />}
        {section === 'security' && <Security />}
      </div>
    </Dialog>
  )
}
