/*
 * Sends label designs through the queue, the renderer and escposBytes, then reads the tickets back
 * as a receipt printer would. The tests cover bytes above 127, which must not be changed on the
 * way, and the choice between bars and plain letters for a code.
 */
import { expect, test } from 'vitest'
import { escposBytes } from '../../app/printing/dispatch/labels/labelJob'
import { buildV2LabelQueue } from '../../app/printing/labels/engine/queue'
import { renderLabels } from '../../app/printing/labels/engine/renderLabels'
import { createDefaultTemplateV2, createTemplateElement as element } from '../../common/labels/factories'
import { readEscPos } from './readEscPos'

test('codes and names reach a receipt printer whole, also where a height or a length is 128 and more', async () => {
  // In UTF-8 this is 120 + 2 + 3 = 125 bytes. The QR command counts three more for its own header,
  // which makes its length exactly 128.
  const content = `${'x'.repeat(120)}éක`
  const elements = [
    element('product_name'),
    element('barcode', { height: 20 }),
    element('qrcode', { content }),
  ]
  const queue = buildV2LabelQueue(
    [{ product_name: 'Café තේ', item_code: 'A>{1', sticker_count: 2 }],
    [{ ...createDefaultTemplateV2(), print_protocol: 'escpos', elements }],
  )
  const bytes = escposBytes((await renderLabels(queue, '')).escpos)
  // One product with two stickers gives two equal tickets, each cut.
  const ticket = { codes: ['A>{1', content], isCut: true }
  expect(readEscPos(bytes)).toMatchObject({ slips: [ticket, ticket], unknown: [] })
  expect(new TextDecoder().decode(bytes)).toContain('Café තේ')
})

test.each([
  ['12345678', true],
  ['1234567', true],
  ['4791234567890', true],
  ['Ab-12 {x}{', true],
  ['තේ-1', false],
  ['7'.repeat(24), false],
  ['{'.repeat(130), false],
])('the code %s stands on a ticket in bars, or else in letters', async (item_code, isInBars) => {
  const design = { ...createDefaultTemplateV2(), print_protocol: 'escpos', elements: [element('barcode')] }
  const queue = buildV2LabelQueue([{ product_name: 'Tea', item_code, sticker_count: 1 }], [design])
  const bytes = escposBytes((await renderLabels(queue, '')).escpos)
  const { slips, unknown } = readEscPos(bytes)
  expect([slips.flatMap(({ codes }) => codes), unknown]).toEqual([isInBars ? [item_code] : [], []])
  // A code in letters ends with a line feed, so each code appears in exactly one of the two forms.
  expect(new TextDecoder().decode(bytes).includes(`${item_code}\n`)).toBe(!isInBars)
})
