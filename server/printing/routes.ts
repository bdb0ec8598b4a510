/*
 * Sends raw bytes to a shop's network printers and stores the label printer that a device names.
 * Each route settles the branch through placeOf before it parses the body, so a request without
 * membership there goes no further. Both print routes end in print, which turns a bad address or a
 * printer fault into an answer with success false instead of an error.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import {
  NETWORK_PRINT_PATH,
  NETWORK_TEST_PATH,
  parseNetworkAddress,
} from '../../common/printers/networkPrinter'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { listRecords } from '../records/read'
import { askedBranch } from '../sync/reads'
import { sendToPrinter } from './sendToPrinter'

/**
 * Handlers get decoded bytes, not text: 'G0A=' arrives as the two bytes 27 and 64. An empty text
 * fails before it is decoded.
 */
const command = z
  .base64()
  .min(1)
  .transform(text => Buffer.from(text, 'base64'))
const name = z.string().max(200)

const printForm = z.object({ printer_id: z.union([name, z.number()]), command })
const testForm = z.object({ connection_string: name, command })
const deviceForm = z.object({ device_id: name, device_name: name, printer_name: name })

const failed = (message: string) => ({ success: false, message })

/** Printers that a browser cannot reach by itself, and the label printers that devices tell of. */
export async function printingRoutes(app: FastifyInstance, { database, config }: Ground): Promise<void> {
  async function placeOf(request: FastifyRequest) {
    const place = askedBranch(request)
    await requireMember(database, requireSession(request), place.businessId, place.branchId)
    return place
  }

  async function print(connection: unknown, bytes: Uint8Array, done: string) {
    const address = parseNetworkAddress(String(connection))
    if (!address) return failed('Use a valid host or IP address')
    const fault = await sendToPrinter(config.printerNetwork, address, bytes)
    // A fault is the sentence to show, and null means that the job was handed over.
    return fault ? failed(fault) : { success: true, message: done }
  }

  app.post(NETWORK_PRINT_PATH, async request => {
    const { businessId, branchId } = await placeOf(request)
    const { printer_id, command } = printForm.parse(request.body)
    const printers = await listRecords(database, 'pos_v3_printers', businessId, { printer_type: 'network' })
    // A device may name its printer by server id or by local_id. Both sides are compared as text,
    // so 12 and '12' find the same one. The branch is compared here because the list was asked for
    // the whole business.
    const printer = printers.find(
      ({ id, local_id, branch_id }) =>
        branch_id === branchId && [String(id), local_id].includes(String(printer_id)),
    )
    return printer ? print(printer.connection_string, command, 'Printed') : failed('Printer not found')
  })

  app.post(NETWORK_TEST_PATH, async request => {
    await placeOf(request)
    const { connection_string, command } = testForm.parse(request.body)
    return print(connection_string, command, 'Test print sent successfully')
  })

  // The id names a model, not one printer: two people may each have theirs.
  app.post('/api/v1/barcode/register_device', async request => {
    const { businessId, branchId } = await placeOf(request)
    const { device_id, device_name, printer_name } = deviceForm.parse(request.body)
    // Whoever registers the same device_id again in this branch renames the row and refreshes
    // seen_at instead of adding a second one.
    await database.query(
      `insert into label_devices (business_id, branch_id, person_id, device_id, device_name, printer_name)
       values ($1, $2, $3, $4, $5, $6)
       on conflict (business_id, branch_id, person_id, device_id)
       do update set device_name = $5, printer_name = $6, seen_at = now()`,
      [businessId, branchId, requireSession(request).person.id, device_id, device_name, printer_name],
    )
    return { success: true, device_id }
  })
}
