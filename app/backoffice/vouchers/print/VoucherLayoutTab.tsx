/*
 * Edits the design of printed vouchers next to a live sample sheet. The design comes from the
 * business's store; sections and the sheet call `save` with just the part that changed, and the
 * stored result flows back into the preview. Local state holds merely what is being looked at: the
 * chosen amount and the selected field. In addition, an effect gives a background to amounts that
 * have none, once the server has been asked for its design.
 */
import { useEffect, useMemo, useState } from 'react'
import { assignMissingBackgrounds, sortedAmountKeys } from '../../../../common/vouchers/backgrounds'
import type { VoucherBatch } from '../../../../common/vouchers/voucher'
import { useServer } from '../../../foundation/reading/useServer'
import { Button } from '../../../ui/controls/Button'
import { type Card, pictureRule } from './card/card'
import type { DesignChange } from './design/changes'
import { localDesign, savePrintDesign, syncDesign } from './design/designStore'
import { detectSampleLayout, patchVoucherField, resolveVoucherLayout } from './design/fields'
import type { FieldId } from './design/sampleLayouts'
import { useVoucherDesign } from './design/useVoucherDesign'
import { backgroundIdOf, backgroundPictureOf, SHEET_CSS } from './sheets/voucherSheets'
import { FieldsSection } from './studio/FieldsSection'
import { LayoutsSection } from './studio/LayoutsSection'
import { BackgroundSection, LogoSection } from './studio/PictureSections'
import { StudioSheet } from './studio/StudioSheet'
import { CellsSection, QrSection } from './studio/StyleSections'

/**
 * Has an expiry date so that the expiry field can be seen and placed, since vouchers without one
 * do not print it. The value stays 5000 whichever amount is chosen below; that choice changes the
 * background.
 */
const SAMPLE = {
  code: 'GV-XXXX-XXXX-XXXX',
  initial_value: 5000,
  expiry_date: '2027-12-31',
  customer_name: null,
}

/** Where a business designs its printed vouchers. Every change is saved as it is made. */
export function VoucherLayoutTab() {
  const { business, options, receiptLogo, hasAskedServer } = useVoucherDesign()
  const { design, storeName, logo } = options
  const batches = useServer<{ batches: VoucherBatch[] }>('/api/v1/gift-vouchers/batches').data?.batches
  const [chosenAmount, setAmount] = useState<string>()
  const [selected, setSelected] = useState<FieldId>('amount')
  // Amounts come from two sources: those that already have a background in the design and the face
  // values of existing batches. Until the batches have loaded, the design's amounts are used
  // alone.
  const amounts = useMemo(
    () =>
      sortedAmountKeys([...Object.keys(design.byAmount), ...(batches ?? []).map(batch => batch.face_value)]),
    [design.byAmount, batches],
  )

  // Nobody chose these, so they do not count as changes: where the server has a background for the amount, that wins.
  useEffect(() => {
    // Reads the stored design at this moment, not the one from the render, so that the write below
    // does not put back older values.
    const own = localDesign(business).read()
    const { byAmount, changed } = assignMissingBackgrounds(own.byAmount, amounts)
    // Writing alters the design, which can run this effect again. It then finds nothing missing,
    // `changed` is false, and the chain ends here.
    if (!hasAskedServer || !changed) return
    localDesign(business).write({ ...own, byAmount })
    void syncDesign(business)
  }, [business, amounts, hasAskedServer])

  // A chosen amount counts only while it is in the list. Before any choice, or when the amount has
  // gone, the first one is taken; with no amounts at all this is undefined.
  const amount = amounts.find(one => one === chosenAmount) ?? amounts[0]
  const backgroundId = backgroundIdOf(design, amount)
  const picture = backgroundPictureOf(design, backgroundId)
  // The pictures become CSS rules in the page's style element, and the card refers to its
  // background by the name `gv-ground`. That name must match the one given to `card` below.
  // Memoised because the text contains the pictures and needs rebuilding only when one of them
  // changes.
  const css = useMemo(
    () => SHEET_CSS + pictureRule('gv-ground', picture) + (logo && pictureRule('gv-logo', logo)),
    [picture, logo],
  )
  // Combines the saved elements with the current background, so the same positions can look
  // different on another background. Dragging a field patches this resolved list and saves the
  // outcome as `elements`, while Reset layout saves an empty list.
  const fields = resolveVoucherLayout(design.elements, backgroundId)
  const { style, footer } = design
  // The cell drawn by the sample sheet and also handed to the layout samples. Without a logo, the
  // word Logo marks its place, so that the field can still be found and moved.
  const card: Card = {
    voucher: SAMPLE,
    fields,
    background: 'gv-ground',
    storeName,
    footer,
    style,
    logoPlaceholder: logo ? '' : 'Logo',
  }
  // Found by comparing the saved elements, not stored as a choice. After a field has been moved
  // there may be no match, and the text under the sheet then calls the layout custom.
  const layout = detectSampleLayout(design.elements)
  const save = (change: DesignChange, message?: string) => savePrintDesign(business, change, message)

  return (
    <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-[minmax(0,1fr)_440px]">
      <style>{css}</style>
      <section className="grid w-full max-w-[calc((100dvh-220px)*1.41)] min-w-80 grid-cols-1 gap-3 justify-self-center max-wide:max-w-none wide:sticky wide:top-20">
        <div className="flex items-center justify-between gap-3">
          <div>
            <h2 className="text-md font-semibold">Print layout settings</h2>
            <p className="text-xs text-muted">A4 landscape · 2 × 3 · 6 vouchers</p>
          </div>
          <Button variant="quiet" onClick={() => save({ elements: [] })}>
            Reset layout
          </Button>
        </div>
        <StudioSheet
          card={card}
          selected={selected}
          onSelect={setSelected}
          onPatch={(id, changes) => save({ elements: patchVoucherField(fields, id, changes) })}
        />
        <div className="grid gap-1 text-xs text-muted">
          <p>
            Drag the fields on the first cell. The other five follow. Expiry is printed only on a voucher that
            has an expiry date.
          </p>
          <p>
            {layout
              ? `Layout: ${layout.name}. It is used on every background, and the text colour follows each background.`
              : 'Custom layout (you moved a field). It is used on every background. Pick a sample layout to change it, or press Reset layout.'}
          </p>
        </div>
      </section>
      <div className="grid grid-cols-1 gap-space">
        <LayoutsSection {...{ design, save, card, backgroundId }} />
        <BackgroundSection {...{ design, save, amounts, amount }} onAmount={setAmount} />
        <LogoSection {...{ design, save, receiptLogo }} />
        <FieldsSection {...{ design, save, fields, backgroundId, selected }} onSelect={setSelected} />
        <QrSection {...{ design, save }} />
        <CellsSection {...{ design, save }} />
      </div>
    </div>
  )
}
