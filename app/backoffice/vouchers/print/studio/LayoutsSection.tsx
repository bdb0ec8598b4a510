/*
 * Shows the sample layouts as small live cards and applies the one that is clicked. Each tile
 * renders the current card with the fields of its sample, so background, texts and QR style match
 * the real design. A click applies the sample to the card's present fields and saves the result.
 */
import { voucherCellSize } from '../../../../../common/vouchers/printSettings'
import { type Card, renderVoucherCell } from '../card/card'
import { buildVoucherQrSvg } from '../card/qr'
import { applySampleLayout, detectSampleLayout, resolveVoucherLayout } from '../design/fields'
import { DEFAULT_LAYOUT, SAMPLE_LAYOUTS } from '../design/sampleLayouts'
import type { SectionProps } from './PictureSections'
import { Section, Tile, Tiles } from './Section'
import { Paper } from './StudioSheet'

export function LayoutsSection({
  design,
  save,
  card,
  backgroundId,
}: SectionProps & { card: Card; backgroundId: string }) {
  // The tile is marked by comparing objects, so this must be the very entry of SAMPLE_LAYOUTS.
  const current = detectSampleLayout(design.elements)
  const { width } = voucherCellSize(design.style)
  // The tiles differ in their fields alone, so one QR serves them all.
  const qrSvg = buildVoucherQrSvg(card.voucher.code, card.style)
  return (
    <Section
      title="Layouts"
      hint="Pick a sample. It applies to every background, and you can still drag the fields after."
    >
      <Tiles label="Sample layouts">
        {SAMPLE_LAYOUTS.map(layout => {
          // Starts from no fields, so the preview shows the sample itself and not the user's own
          // changes.
          const fields = resolveVoucherLayout(applySampleLayout([], layout), backgroundId)
          return (
            <Tile
              key={layout.id}
              picture={
                <Paper
                  className="aspect-20/9 rounded-small"
                  widthInMm={width}
                  html={renderVoucherCell({ ...card, fields }, qrSvg)}
                />
              }
              on={layout === current}
              onClick={() => save({ elements: applySampleLayout(card.fields, layout) })}
            >
              <span className="sr-only">Layout </span>
              {layout.name}
              {layout === DEFAULT_LAYOUT && ' · Default'}
            </Tile>
          )
        })}
      </Tiles>
    </Section>
  )
}
