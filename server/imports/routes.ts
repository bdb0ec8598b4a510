/*
 * Registers the HTTP routes for shared load lists: listing, searching, uploading, changing,
 * claiming, downloading and deleting. A request first proves its place, meaning business, branch
 * and membership, then its right to read or manage lists, and then goes to the modules that do the
 * work in the database. Costly reads wait in turns for each person. Changes run in transactions,
 * and the answer is read after they have ended.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { type Catalog, IMPORTS_PATH, type StateAnswer } from '../../common/imports/catalog'
import { MOST_WORKBOOK_BYTES, WORKBOOK_TOO_LARGE, WORKBOOK_TYPE } from '../../common/imports/loadList'
import { NO_WORKBOOK } from '../../common/imports/workbook/parts'
import { pictureTypeOf } from '../../common/pictures/pictureType'
import { stripControlChars } from '../../common/text/cleanText'
import { counted } from '../../common/text/counted'
import { requireSession } from '../accounts/gate'
import { requireMember, requireRight } from '../accounts/rights'
import { answererOf, requireAsker } from '../http/addressLimit'
import { readCleanJson } from '../http/cleanJson'
import type { Ground } from '../http/ground'
import { UNREADABLE } from '../http/readRequests'
import { Refusal } from '../http/refusal'
import { streamedUpload, uploadedFile } from '../http/streamedUpload'
import { fairTurns } from '../http/turns'
import { announceDeed } from '../push/deeds'
import { findRecord } from '../records/read'
import { countRemoved, listFiles, listRows, mayReadLists, readReach } from './catalog'
import { areOfOwnClaims, claimRow, releaseRow } from './claims'
import { deleteFile, readContent, storeFile, writeWorkbook } from './files'
import { changeForm, claimForm, fileParams, hasOnlyReceipts, placeForm, releaseForm, rowsForm } from './forms'
import { changeState, type FileKey, readState } from './state'

const FILE = `${IMPORTS_PATH}/:fileId`

/** Of a full list it has megabytes, and somebody may ask for it over and over. */
const takeTurn = fairTurns(2)
/** A workbook takes seconds to be written. */
const takeTurnToWrite = fairTurns(2)

export async function importRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  // Balances change with each import, so answers must not be kept in a cache.
  app.addHook('onRequest', async (_request, reply) => {
    reply.header('cache-control', 'no-store')
  })

  /** Any of his branches, not only the one that his session works in: businesses import from each other's lists. */
  async function requirePlace(request: FastifyRequest, place = placeForm.parse(request.query)) {
    // Membership comes first, then the branch, which must exist and not be deleted. `mayRead` is
    // handed back and not enforced: the calling route decides what it needs.
    const session = requireSession(request)
    const member = await requireMember(database, session, place.business_id, place.branch_id)
    const branch = await findRecord(database, 'branches', place.business_id, place.branch_id)
    if (!branch || branch.deleted_at) throw new Refusal(403, 'You do not have access to this branch.')
    return { member, branch, mayRead: mayReadLists(session, place.business_id, member) }
  }

  // Parses and checks no rights. The business comes from the query, so a route must have passed
  // `requirePlace` for the same query before it uses the key.
  const fileKey = (request: FastifyRequest): FileKey => [
    placeForm.parse(request.query).business_id,
    fileParams.parse(request.params).fileId,
  ]

  // For reading: whoever may see lists gets through, and so does somebody who may add products.
  async function askedFile(request: FastifyRequest): Promise<FileKey> {
    const { member, mayRead } = await requirePlace(request)
    if (!mayRead) requireRight(member, 'products', 'add')
    return fileKey(request)
  }

  /** Lists are added and deleted by those who may import: with a list goes the history that keeps a row from coming twice. */
  async function managedFile(request: FastifyRequest): Promise<FileKey> {
    requireRight((await requirePlace(request)).member, 'products', 'add')
    return fileKey(request)
  }

  // Looks in the branch of the query alone, and gives undefined if the file is not listed there.
  async function findListed(request: FastifyRequest, [, fileId]: FileKey) {
    const { business_id, branch_id } = placeForm.parse(request.query)
    const [file] = await listFiles(database, [{ id: branch_id, business_id }], fileId)
    return file
  }

  // Turns are counted per person, so one who asks often waits behind himself. `requireAsker` runs
  // when the turn has come, directly before the reading, and not when the request arrives.
  const inTurn = <Answer>(request: FastifyRequest, read: () => Promise<Answer>, take = takeTurn) =>
    take(String(answererOf(requireSession(request).person)), () => {
      requireAsker(request)
      return read()
    })
  const answerState = (request: FastifyRequest, key: FileKey) =>
    inTurn(request, async (): Promise<StateAnswer> => {
      const [state, file] = await Promise.all([readState(database, key), findListed(request, key)])
      return { ...state, file }
    })

  app.get(IMPORTS_PATH, async request => {
    const { member, branch, mayRead } = await requirePlace(request)
    if (!mayRead) requireRight(member, 'products', 'add')
    return { files: await listFiles(database, [branch]) }
  })

  app.get(`${IMPORTS_PATH}/catalog`, async (request): Promise<Catalog> => {
    const reach = await readReach(database, requireSession(request))
    return { ...reach, files: await listFiles(database, reach.branches) }
  })

  app.get(`${IMPORTS_PATH}/rows`, request =>
    inTurn(request, () => listRows(database, requireSession(request), rowsForm.parse(request.query))),
  )

  app.get(`${FILE}/state`, async request => answerState(request, await askedFile(request)))

  app.put(`${FILE}/state`, { config: { mostParts: 600_000 } }, async request => {
    // Does not use `askedFile`: somebody who has lost his rights must still get through to the
    // check of his own claims below.
    const { member, mayRead } = await requirePlace(request)
    const key = fileKey(request)
    const change = changeForm.parse(request.body)
    // What he imported while he had the right is still taken, or others would import it again.
    const { progress = {} } = change
    // The cheap check of the form comes first, and the database is asked just for changes that
    // hold nothing but receipts.
    const isHis =
      hasOnlyReceipts(change) &&
      (await areOfOwnClaims(database, key, requireSession(request).person.id, progress))
    if (!isHis) requireRight(member, 'products', 'add')
    await database.transaction(tx => changeState(tx, key, change))
    // Somebody who may not read lists gets his own change back with revision 0, and nothing of the
    // stored state.
    return mayRead ? answerState(request, key) : { state: change, revision: 0 }
  })

  // The one form field allowed beside the file is the metadata. `allow` demands the right to add
  // products, which is stricter than `askedFile` in the handler.
  const upload = streamedUpload({
    mostBytes: MOST_WORKBOOK_BYTES,
    tooLarge: WORKBOOK_TOO_LARGE,
    mostFields: 1,
    mostFieldBytes: 8_000_000,
    allow: managedFile,
  })
  app.post(FILE, upload, async request => {
    const key = await askedFile(request)
    const file = uploadedFile(request)
    if (!file) throw new Refusal(422, NO_WORKBOOK)
    // Cutting at 200 can split a character in two, so `toWellFormed` runs after the cut. If
    // nothing is left of the name, the default steps in.
    const fileId = await storeFile(database, key, {
      path: file.path,
      name: stripControlChars(file.name).slice(0, 200).toWellFormed() || 'Load list.xlsx',
      branchId: placeForm.parse(request.query).branch_id,
      state: readSentState(request.body),
      sender: requireSession(request).person,
    })
    // Answers for the id that was returned, which differs from the one in the address if that list
    // had been deleted before.
    return answerState(request, [key[0], fileId])
  })

  app.delete(FILE, async request => {
    const key = await managedFile(request)
    // A missing or unreadable revision becomes 0, which then has to match the file's revision like
    // any other number.
    const { revision } = z.object({ revision: z.coerce.number().catch(0) }).parse(request.query)
    // File and removed rows are read before the deletion, because afterwards there is nothing left
    // to count for the message.
    const file = await findListed(request, key)
    const removed = await countRemoved(database, key)
    await database.transaction(tx => deleteFile(tx, key, revision))
    // Reached after the transaction, so a refused deletion is not announced. A list with 0 items
    // to come and 2 removed still is, one with 0 and 0 is not.
    if (file && file.remainingItems + removed > 0) {
      const left = `${file.remainingItems} of ${counted(file.items, 'item')} still to come`
      const facts = [file.name, left, ...(removed > 0 ? [`${removed} removed before`] : [])]
      const { id } = requireSession(request).person
      announceDeed(ground, key[0], id, 'Load list deleted', facts, 'productImport')
    }
    return { success: true }
  })

  app.get(`${FILE}/workbook`, async (request, reply) => {
    const key = await askedFile(request)
    // Writing has turns of its own, so a slow workbook does not hold up the same person's requests
    // for the state.
    const bytes = await inTurn(request, () => writeWorkbook(database, key), takeTurnToWrite)
    return reply.type(WORKBOOK_TYPE).send(bytes)
  })

  app.get(`${FILE}/worksheet`, async (request, reply) => {
    const key = await askedFile(request)
    // The sheet is stored as finished JSON and goes out as it is, without being parsed.
    const json = await readContent(
      database,
      key,
      'sheet',
      z.object({ sheet: z.string() }).parse(request.query).sheet,
    )
    if (!json) throw new Refusal(404, 'The original worksheet could not be found.')
    return reply.type('application/json; charset=utf-8').send(json)
  })

  // Shared photos are small already: one serves as its own thumbnail.
  app.get(`${FILE}/image`, async (request, reply) => {
    const key = await askedFile(request)
    const photo = await readContent(
      database,
      key,
      'photo',
      z.object({ path: z.string() }).parse(request.query).path,
    )
    // The type is told from the bytes and not from the name. Content that is no known picture gets
    // the same 404 as a missing one.
    const found = photo && pictureTypeOf(photo)
    if (!found) throw new Refusal(404, 'This workbook has no such photo.')
    return reply.type(found.type).send(photo)
  })

  app.post(`${FILE}/claim`, async request => {
    const key = await askedFile(request)
    const claim = claimForm.parse(request.body)
    // The list and the destination can belong to different businesses. Reading rights for the one
    // were checked above, and here the right to add products in the other.
    requireRight((await requirePlace(request, claim.destination)).member, 'products', 'add')
    await database.transaction(tx => claimRow(tx, key, requireSession(request).person.id, claim))
    return { token: claim.token, destination: claim.destination }
  })

  app.post(`${FILE}/release`, async request => {
    // Membership is enough here, so a claim can still be given back after the right to add is
    // gone.
    await requirePlace(request)
    const { row_id, token } = releaseForm.parse(request.body)
    await releaseRow(database, fileKey(request), row_id, token)
    return { success: true }
  })
}

/** The sheets that the device names beside it are not believed: the server reads the workbook itself. */
function readSentState(body: unknown) {
  // An upload without metadata counts as "{}" and ends as an empty state.
  const { metadata } = z.object({ metadata: z.string().default('{}') }).parse(body ?? {})
  let sent: unknown
  try {
    // Just the reading of the JSON is caught. Values of the wrong shape fail in the form below,
    // with its own messages.
    sent = readCleanJson(metadata)
  } catch {
    throw new Refusal(400, UNREADABLE)
  }
  return z.object({ state: changeForm.default({}) }).parse(sent).state
}
