/*
 * Joins the visits now online in a place with the printer reports stored for them and folds both
 * into one entry per person. The visits are read first, because their ids select the reports; the
 * rest is worked out in memory. A person without a report still gets an entry, with zero counts,
 * empty lists and null ids.
 */
import { groupBy } from '../../common/groupBy'
import type { Scope } from '../accounts/scope'
import type { Queries } from '../database/database'
import type { DeviceReport } from './deviceReports'
import { listOnlineVisits, type Visit } from './visits'

type Printers = NonNullable<DeviceReport['printers']>

/** The people online in a branch, each with the printers of all his devices: others may print there. */
export async function listPrinterOwners(queries: Queries, place: Scope) {
  const visits = await listOnlineVisits(queries, place)
  const rows = await queries.query<{ visit_id: number; printers: Printers }>(
    `select visit_id, printers from device_reports where visit_id = any($1) and printers <> 'null'`,
    [visits.map(visit => visit.session_id)],
  )
  // Keys are text because a visit carries its id as text: the report of visit 41 is looked up
  // under "41", and a number as key would not match.
  const reports = new Map(rows.map(row => [String(row.visit_id), row.printers]))

  return [...groupBy(visits, visit => visit.user_id)].map(([user_id, his]) => {
    const { username, full_name } = his.at(-1) as Visit // everybody here has one
    const own = his.flatMap(visit => reports.get(visit.session_id) ?? [])
    // Unlike own, this leaves out a visit without a device id, so printer_count can include
    // printers of a visit that is missing in devices.
    const devices = his.flatMap(({ session_id, client_device_id: device_id }) => {
      const report = reports.get(session_id)
      return report && device_id ? [{ ...report, device_id }] : []
    })
    // Two windows of one device bring the same id twice, and the set keeps it once. A count of 0
    // drops the device.
    const devicesWith = (count: 'printer_count' | 'barcode_printer_count') => [
      ...new Set(devices.filter(device => device[count]).map(({ device_id }) => device_id)),
    ]
    const receipts = own.filter(report => report.printer_count > 0)
    const labels = own.filter(report => report.has_connected_barcode_printer)
    return {
      user_id,
      username,
      full_name,
      has_connected_printer: own.some(report => report.has_connected_printer),
      printer_count: sum(own.map(report => report.printer_count)),
      printer_names: [...new Set(own.flatMap(report => report.printer_names))],
      has_connected_barcode_printer: labels.length > 0,
      barcode_printer_count: sum(own.map(report => report.barcode_printer_count)),
      barcode_printer_names: [...new Set(own.flatMap(report => report.barcode_printer_names))],
      android_receipt_device_id: firstId(receipts),
      android_barcode_device_id: firstId(labels),
      receipt_device_ids: devicesWith('printer_count'),
      barcode_device_ids: devicesWith('barcode_printer_count'),
      devices,
    }
  })
}

const sum = (counts: number[]) => counts.reduce((total, count) => total + count, 0)

/** Of the newest visit, because visits come in this order. */
const firstId = (reports: Printers[]) =>
  reports.find(report => report.android_printer_device_id)?.android_printer_device_id ?? null
