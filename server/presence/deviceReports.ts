import { z } from 'zod'
import { redact } from '../../common/text/redact'
import type { Queries } from '../database/database'

/** Half a report is better than none: what cannot be read is left out. */
const count = z.number().int().nonnegative().max(1_000_000)
const names = z.array(z.string()).catch([])
const id = z.number().int().positive()

export const heartbeatMessage = z.object({
  client_device_id: z.string().trim().min(1).max(200).optional().catch(undefined),
  business_id: id.optional().catch(undefined),
  branch_id: id.optional().catch(undefined),
  outbox_pending: count.optional().catch(undefined),
  outbox_error: count.optional().catch(undefined),
  outbox_preview: z.array(z.unknown()).transform(withoutSecrets).optional().catch(undefined),
})

/** Devices of an older version still send waiting changes with the passwords in them. */
function withoutSecrets(rows: unknown[]): unknown[] {
  return redact(rows.slice(0, 15))
}

export const printerMessage = z.object({
  has_connected_printer: z.boolean().catch(false),
  printer_count: count.catch(0),
  printer_names: names,
  has_connected_barcode_printer: z.boolean().catch(false),
  barcode_printer_count: count.catch(0),
  barcode_printer_names: names,
  android_printer_device_id: z.string().nullish().catch(null),
})

/** What a device says about itself: the state of its outbox and the printers connected to it. */
export interface DeviceReport {
  outbox_pending?: number
  outbox_error?: number
  outbox_preview?: unknown[]
  printers?: z.infer<typeof printerMessage>
}

export async function storeReport(queries: Queries, visitId: number, report: DeviceReport): Promise<void> {
  await queries.query(
    `insert into device_reports (visit_id, outbox_pending, outbox_error, outbox_preview, printers)
     values ($1, $2, $3, $4, $5)
     on conflict (visit_id) do update
       set outbox_pending = excluded.outbox_pending, outbox_error = excluded.outbox_error,
           outbox_preview = excluded.outbox_preview, printers = excluded.printers`,
    [
      visitId,
      report.outbox_pending,
      report.outbox_error,
      JSON.stringify(report.outbox_preview ?? []),
      JSON.stringify(report.printers ?? null),
    ],
  )
}

/** What waits on the devices of each branch, by the last report of each device. */
export async function sumReports(queries: Queries) {
  return queries.query<{ branch_id: number; pending_rows: number; error_rows: number }>(
    `select branch_id, sum(outbox_pending) as pending_rows, sum(outbox_error) as error_rows
       from (select distinct on (business_id, device_id) branch_id,
                    coalesce(outbox_pending, 0) as outbox_pending, coalesce(outbox_error, 0) as outbox_error
               from device_reports join visits on visits.id = visit_id
              where branch_id is not null
              order by business_id, device_id, last_seen_at desc) latest
      group by branch_id having sum(outbox_pending) + sum(outbox_error) > 0`,
  )
}
