/*
 * Registers the back office's import routes: reading an uploaded sheet, storing products in
 * batches, and importing transactions and supplier bills. Sheets are parsed by a workbook job that
 * answers with JSON text, which the parse routes pass on untouched while the import routes parse
 * it and plan from it. Products come back from the client as checked batches, whereas transactions
 * and bills are read from the uploaded file again on import. Routes that work on a place parse it
 * from the request first.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { MOST_IMPORTED_PRODUCTS } from '../../../common/console/productImport'
import { MOST_SHEET_IMPORT_ROWS } from '../../../common/console/sheetImports'
import { isSheetName, MOST_SHEET_BYTES, NO_SHEET, SHEET_TOO_LARGE } from '../../../common/console/sheets'
import { requireSession } from '../../accounts/gate'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { streamedUpload, uploadedFile } from '../../http/streamedUpload'
import { runWorkbookJob } from '../../imports/workbookJobs'
import { CHANGES_CHANNEL, writeRecords } from '../../records/write'
import { destinationForm, requireDestination } from './destination'
import { batchForm, importProducts } from './products'
import { importForm, readingForm } from './sheets/form'
import { SUPPLIER_BILLS, TRANSACTIONS } from './sheets/kinds'
import { loadSavedNames } from './sheets/names'
import { planImport } from './sheets/planImport'
import { writeImport } from './sheets/writeImport'

const BACK_OFFICE = '/api/v1/backoffice'

/** The console's gate has asked for the right. */
const sheetUpload = () =>
  streamedUpload({
    mostBytes: MOST_SHEET_BYTES,
    tooLarge: SHEET_TOO_LARGE,
    mostFields: 20,
    mostFieldBytes: 8_000_000,
  })

function readUpload(request: FastifyRequest, mostRows: number) {
  const file = uploadedFile(request)
  // A missing file or an unsuitable name is refused before a job is started for it.
  if (!file || !isSheetName(file.name)) throw new Refusal(400, NO_SHEET)
  const { sheet, header_row } = readingForm.parse(request.body)
  return runWorkbookJob('readSheet', { ...file, sheet, headerRow: header_row, mostRows })
}

export async function tenantImportRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  // An unreadable sheet is answered with 422 but keeps its JSON body, which lists the worksheets,
  // so the client can offer another one.
  const offerReading = (path: string, mostRows: number) =>
    app.post(`${BACK_OFFICE}/${path}`, sheetUpload(), async (request, reply) => {
      const { isRead, json } = await readUpload(request, mostRows)
      return reply
        .code(isRead ? 200 : 422)
        .type('application/json')
        .send(json)
    })

  offerReading('products/parse-inventory', MOST_IMPORTED_PRODUCTS)

  app.post(`${BACK_OFFICE}/products/import-batch`, { config: { mostParts: 1_000_000 } }, async request => {
    const { products, ...place } = batchForm.parse(request.body)
    const { person } = requireSession(request)
    // The place is checked before a write is begun for its business. `importProducts` checks it
    // again through the records it writes with.
    await requireDestination(database, place)
    await writeRecords(database, place.business_id, records =>
      importProducts(records, place, products, person.id),
    )
    return { success: true, created: products.length }
  })

  // Every batch has woken the streams already, unless its notice was lost.
  app.post(`${BACK_OFFICE}/notify-products-refreshed`, async request => {
    const place = destinationForm.parse(request.body)
    await requireDestination(database, place)
    // The notice has the form "business:number", such as "7:120" for business 7 at change 120. It
    // repeats the last number and records no change. A business without a counter row gets no
    // notice, and the answer is still a success.
    await database.query(
      `select pg_notify($1, business_id || ':' || last_no) from change_counters where business_id = $2`,
      [CHANGES_CHANNEL, place.business_id],
    )
    return { success: true }
  })

  app.get(`${BACK_OFFICE}/transactions/import-accounts`, async request => {
    const place = destinationForm.parse(request.query)
    await requireDestination(database, place)
    return loadSavedNames(database, place)
  })

  // Both kinds share the same two routes and differ only in their path and in the `SheetKind` that
  // reads the rows.
  for (const [prefix, kind] of Object.entries({
    transactions: TRANSACTIONS,
    'supplier-bills': SUPPLIER_BILLS,
  })) {
    offerReading(`${prefix}/parse`, MOST_SHEET_IMPORT_ROWS)
    app.post(`${BACK_OFFICE}/${prefix}/import`, sheetUpload(), async request => {
      // The form is parsed before the sheet is read, so a faulty mapping or flag fails without the
      // cost of a workbook job.
      const form = importForm.parse(request.body)
      const { isRead, json } = await readUpload(request, MOST_SHEET_IMPORT_ROWS)
      const sheet = JSON.parse(json)
      // Here a sheet that cannot be read ends the request, and only its message is passed on.
      if (!isRead) throw new Refusal(422, sheet.detail)
      const plan = await planImport(database, kind, sheet, form)
      // A dry run stops after planning and returns the findings. A real import goes through the
      // same plan first, so both judge the rows by the same rules.
      if (form.dry_run) return plan.check
      const { business_id, branch_id } = form
      return writeImport(database, kind, plan, {
        business_id,
        branch_id,
        created_by: requireSession(request).person.id,
      })
    })
  }
}
