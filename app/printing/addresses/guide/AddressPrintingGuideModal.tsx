/*
 * Shows the help dialog for address printing: five tabs, of which the chosen one alone is
 * rendered, and a footer whose numbered buttons move between the same tabs. The chosen section and
 * the previewed layout live in the modal and are handed down, so tabs, footer and quick-start
 * cards all steer one state. Effects outside the guide go through the optional callbacks: with
 * onApplyLayout the layouts tab offers to apply the preview, with onOpenAddressPrinting alone it
 * offers the way to the printing page, and with neither it has no button.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Tabs } from '../../../ui/controls/Tabs'
import { Dialog } from '../../../ui/layers/Dialog'
import { defaultSenderShopName, PHONE_1 } from '../defaults'
import type { LayoutId } from '../sheets/layouts'
import { GUIDE_LAYOUTS, LayoutSection } from './LayoutSection'
import { BoxSection, ColorSection, ContactSection, QuickStart, type Section } from './sections'

/**
 * The order counts: the tabs follow it, and the footer numbers its buttons by place, so 'boxes' is
 * step 4. An entry added here also needs its own branch in the dialog's body, or its tab opens
 * empty.
 */
const SECTIONS: { id: Section; label: string }[] = [
  { id: 'overview', label: 'Quick Start' },
  { id: 'layouts', label: 'A4 Layouts (2, 4, 8)' },
  { id: 'contacts', label: 'Customers & Suppliers' },
  { id: 'boxes', label: 'Box Numbering' },
  { id: 'colors', label: 'Ink Saving & Fragile' },
]

interface GuideProps {
  /** Closed, it keeps the section and the layout that were looked at last. */
  isOpen: boolean
  onClose: () => void
  onApplyLayout?: (id: LayoutId) => void
  onOpenAddressPrinting?: () => void
  businessName?: string
  phone?: string
}

export function AddressPrintingGuideModal({
  isOpen,
  onClose,
  onApplyLayout,
  onOpenAddressPrinting,
  businessName,
  phone,
}: GuideProps) {
  const [section, setSection] = useState<Section>('overview')
  // Begins at 4 whatever layout the caller prints with, since no prop tells the guide about that
  // one.
  const [layoutId, setLayoutId] = useState<LayoutId>('4')

  function openPrinting() {
    onClose()
    onOpenAddressPrinting?.()
  }
  // Until this runs, choosing a layout in the guide changes the preview and nothing else.
  function apply() {
    onApplyLayout?.(layoutId)
    onClose()
  }

  const footer = (
    <>
      <div className="mr-auto flex max-sm:hidden">
        {SECTIONS.map(({ id }, place) => (
          <Button
            key={id}
            size="sm"
            variant={id === section ? 'accent-soft' : 'ghost'}
            aria-current={id === section}
            title={`Go to step ${place + 1}`}
            onClick={() => setSection(id)}
          >
            {place + 1}
          </Button>
        ))}
      </div>
      {onOpenAddressPrinting && (
        <Button variant="quiet" onClick={openPrinting}>
          Go to Address Printing
        </Button>
      )}
      <Button onClick={onClose}>✓ Got it!</Button>
    </>
  )

  // The sender's name and phone fall back with ||, so a blank value is replaced just as a missing
  // one is.
  return (
    <Dialog
      open={isOpen}
      size="lg"
      title="How to Use Address Printing"
      closeName="Close guide"
      focusesClose
      footer={footer}
      onClose={onClose}
    >
      <Tabs
        label="Guide sections"
        tabs={SECTIONS.map(({ id, label }) => ({ id, label: <span className="text-sm">{label}</span> }))}
        value={section}
        onChange={setSection}
      >
        <div className="grid min-h-96 grid-cols-1 content-start gap-3">
          {section === 'overview' && <QuickStart onOpen={setSection} />}
          {section === 'layouts' && (
            <LayoutSection layoutId={layoutId} onChange={setLayoutId}>
              {onApplyLayout ? (
                <Button variant="accent-soft" className="h-auto whitespace-normal" onClick={apply}>
                  ✓ Apply this layout now ({GUIDE_LAYOUTS[layoutId].label})
                </Button>
              ) : (
                onOpenAddressPrinting && (
                  <Button variant="accent-soft" onClick={openPrinting}>
                    Open Address Printing Page
                  </Button>
                )
              )}
            </LayoutSection>
          )}
          {section === 'contacts' && <ContactSection />}
          {section === 'boxes' && <BoxSection />}
          {section === 'colors' && (
            <ColorSection
              sender={businessName || defaultSenderShopName}
              phone={phone || PHONE_1 || '0771234567'}
            />
          )}
        </div>
      </Tabs>
    </Dialog>
  )
}
