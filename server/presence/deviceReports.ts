import { z } from 'zod'
import { type OutboxPreviewItem, toPreviewItem } from '../../common/console/people'
import { cutText, stripControlChars } from '../../common/text/cleanText'
import { redact } from '../../common/text/redact'
import { deviceIdField } from '../accounts/devices'
import type { Queries } from '../database/database'
import { tillKey } from '../display/tokens'
import { texts } from '../http/longLists'

/** Half a report is better than none: what cannot be read is left out. */
const count = z.number().int().nonnegative().max(1_000_000)
const shortText = (text: string) => cutText(stripControlChars(text), 100)
const names = texts.transform(all => all.slice(0, 20).map(shortText)).catch([])
const id = z.number().int().positive()

export const heartbeatMessage = z.object({
  client_device_id: deviceIdField.min(1).optional().catch(undefined),
  till_key: tillKey,
  business_id: id.optional().catch(undefined),
  branch_id: id.optional().catch(undefined),
  outbox_pending: count.optional().catch(undefined),
  outbox_error: count.optional().catch(undefined),
  outbox_preview: z.array(z.unknown()).transform(withoutSecrets).optional().catch(undefined),
})

/** The console reads those of all devices. Ten long bills have as much. */
const LONGEST_PREVIEW = 200_000

/** As many as fit. Devices of an older version still send waiting changes with the passwords in them. */
function withoutSecrets(rows: unknown[]): OutboxPreviewItem[] {
  let room = LONGEST_PREVIEW
  const items = rows.slice(0, 15).map(toPreviewItem)
  const fitting = items.filter(item => {
    const { length } = JSON.stringify(item)
    if (length > room) return false
    room -= length
    return true
  })
  return redact(fitting)
}

const printerMessage = z.object({
  has_connected_printer: z.boolean().catch(false),
  printer_count: count.catch(0),
  printer_names: names,
  has_connected_barcode_printer: z.boolean().catch(false),
  barcode_printer_count: count.catch(0),
  barcode_printer_names: names,
  android_printer_device_id: z.string().transform(shortText).nullish().catch(null),
})

export type OutboxReport = Pick<
  z.infer<typeof heartbeatMessage>,
  'outbox_pending' | 'outbox_error' | 'outbox_preview'
>

/** What a device says about itself: the printers connected to it. */
export interface DeviceReport {
  printers?: z.infer<typeof printerMessage>
}

/** A copy: pieces of a long text would keep all of it. */
export const readPrinters = (message: object): DeviceReport['printers'] =>
  JSON.parse(JSON.stringify(printerMessage.parse(message)))

export async function storeReport(queries: Queries, visitId: number, report: DeviceReport): Promise<void> {
  await queries.query(
    `insert into device_reports (visit_id, printers) values ($1, $2)
     on conflict (visit_id) do update set printers = excluded.printers`,
    [visitId, JSON.stringify(report.printers ?? null)],
  )
}
