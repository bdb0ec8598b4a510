/*
 * Keeps one account's view of the shared load lists: the last revision and catalogue entry of a
 * file, its latest push, and the claims stored on the device. State answers pass through
 * `takeState`, which refreshes the revision that `claim` and `remove` send and drops claims whose
 * receipts the server now holds. Pushes of a file run one after another, and pulls and removals
 * wait for them. After `close`, new requests fail until `open` is called, while pushes already
 * queued may finish.
 */
import { type CatalogFile, digestRows, type StateAnswer } from '../../../../common/imports/catalog'
import type { FileImportSettings, SharedState } from '../../../../common/imports/fileSettings'
import { type LoadListWorkbook, WORKBOOK_TYPE } from '../../../../common/imports/loadList'
import { isSameId, receiptInScope } from '../../../../common/imports/receipts'
import { Refusal } from '../../../../common/refusal'
import { readSessionToken } from '../../../foundation/api'
import { compressSharedWorkbook } from '../workbook/workbookJobs'
import { type ClaimDestination, type ClaimOperation, pendingClaims } from './pendingClaims'
import { type ImportRequest, sendImportRequest, statusOf } from './requests'

/** These say nothing about the claim itself, which the server may well hold. */
const NO_REFUSALS = [401, 408, 429]

/** What the server shares of a business's load lists. The business and branch are those that own the files. */
export class SharedImportClient {
  private session = new AbortController()
  private readonly revisions = new Map<string, number>()
  private readonly entries = new Map<string, CatalogFile>()
  private readonly pushes = new Map<string, Promise<unknown>>()
  private readonly claims: ReturnType<typeof pendingClaims>

  constructor(
    userId: number | string,
    private readonly businessId: number,
    private readonly branchId: number,
  ) {
    this.claims = pendingClaims(userId, businessId)
  }

  open(): void {
    // A live session is kept, so that opening twice does not cut its requests off from a later
    // `close`.
    if (this.session.signal.aborted) this.session = new AbortController()
  }

  /** Whoever has changed something may leave at once: that is still sent. */
  close(): void {
    // The replacement session is aborted from the start, so requests begun later fail with the
    // reason. The old one is aborted only when the queued pushes have settled, because they still
    // run under its signal.
    const { session } = this
    this.session = new AbortController()
    const reason = new Refusal('Import account changed. Reopen the page.')
    this.session.abort(reason)
    void this.sent().then(() => session.abort(reason))
  }

  /**
   * The map holds only the last push of each file, but that one starts after its forerunners have
   * ended, so waiting for it covers them too.
   */
  sent = () => Promise.allSettled(this.pushes.values())

  /**
   * A file counts as known once `expect` or a state answer has recorded its revision, and no
   * longer after `remove` or a `list` that lacks it.
   */
  has = (fileId: string) => this.revisions.has(fileId)
  files = () => [...this.entries.values()]
  private readonly revisionOf = (fileId: string) => this.revisions.get(fileId)
  /** What this device claimed for the row and has neither shared nor given back. */
  pendingClaim = (fileId: string, rowId: string) => this.claims.read(fileId, rowId)

  /** A file that the server has named elsewhere, or had when this device was last in touch with it. */
  expect(file: CatalogFile): void {
    this.revisions.set(file.fileId, file.revision)
    this.entries.set(file.fileId, file)
  }

  async list(): Promise<CatalogFile[]> {
    const { files } = await this.request<{ files: CatalogFile[] }>('', '')
    // Cleared only after the answer has come, so a failed request leaves the old catalogue in
    // place.
    this.revisions.clear()
    this.entries.clear()
    for (const file of files) this.expect(file)
    return files
  }

  async pull(fileId: string): Promise<SharedState> {
    // Asks for the state only after this device's last push has settled. The stored promise does
    // not reject, so a failed push does not stop the pull.
    await this.pushes.get(fileId)
    return this.takeState(fileId, await this.request(fileId, '/state'))
  }

  push(fileId: string, change: SharedState): Promise<SharedState> {
    // The session is taken when the push is called and not when `send` runs, so a push that was
    // queued before `close` does not meet the aborted one.
    const { session } = this
    const send = async () =>
      this.takeState(fileId, await this.request(fileId, '/state', { method: 'PUT', body: change }, session))
    const pushed = Promise.resolve(this.pushes.get(fileId)).then(send)
    // A failed push rejects for its own caller, but the queue holds its settled form. If A fails
    // while B waits, B is still sent.
    this.pushes.set(fileId, Promise.allSettled([pushed]))
    return pushed
  }

  download(fileId: string): Promise<Uint8Array<ArrayBuffer>> {
    return this.request(fileId, '/workbook', { asBytes: true })
  }

  async remove(fileId: string, revision?: number): Promise<void> {
    await this.pushes.get(fileId)
    // When no revision is known either, the value is undefined and `sendImportRequest` leaves it
    // out of the query.
    await this.request(fileId, '', {
      method: 'DELETE',
      query: { revision: revision ?? this.revisionOf(fileId) },
    })
    this.revisions.delete(fileId)
    this.entries.delete(fileId)
  }

  /** Uploads the file unless the server has it. One that was deleted before comes back under another id. */
  async ensure(
    file: { fileId: string; name: string; bytes: Uint8Array; shared_business_id?: number },
    workbook: LoadListWorkbook,
    settings: FileImportSettings,
  ): Promise<{ fileId: string; state: SharedState }> {
    if (file.shared_business_id && !isSameId(file.shared_business_id, this.businessId))
      throw new Refusal('This workbook belongs to another business.')
    let { fileId } = file
    // Only a 404 leads to an upload. Any other failure leaves open whether the server has the
    // file, and is passed on.
    const state = await this.pull(fileId).catch(async error => {
      if (statusOf(error) !== 404) throw error
      const body = new FormData()
      body.set('metadata', JSON.stringify(this.describe(workbook, settings)))
      const bytes = new Uint8Array(await compressSharedWorkbook(file.bytes))
      body.set('file', new File([bytes], file.name, { type: WORKBOOK_TYPE }))
      const answer = await this.request<StateAnswer>(fileId, '', { method: 'POST', body })
      // The state must be recorded under the id that the server gave, since the digest check below
      // and the caller use it.
      fileId = answer.file?.fileId ?? fileId
      return this.takeState(fileId, answer)
    })
    // Checked after an upload as well as after a pull; a file without a catalogue entry has no
    // digest to compare.
    const shared = this.entries.get(fileId)
    if (shared && shared.rows_digest !== digestRows(workbook.sheets))
      throw new Refusal(
        `The items differ from the shared copy "${shared.name}". Delete that uploaded file first, or put the new items into a workbook of their own.`,
      )
    return { fileId, state }
  }

  /** Gives the token, which becomes the receipt's id. Refused when the row has a receipt that this client has not seen. */
  async claim(
    fileId: string,
    rowId: string,
    quantity: number,
    { business_id, branch_id }: ClaimDestination,
    operation: ClaimOperation,
    token: string,
  ): Promise<string> {
    const destination = { business_id: Number(business_id), branch_id: Number(branch_id) }
    // A stored claim wins over the new token. If the answer to a claim for 5 was lost, claiming 5
    // again sends the first token, while claiming 6 is refused.
    const claim = this.claims.read(fileId, rowId) ?? { token, quantity, destination, operation }
    // A stored claim without an operation matches any; otherwise the JSON texts must agree, so the
    // order of keys counts.
    const isSameOperation = JSON.stringify(claim.operation ?? operation) === JSON.stringify(operation)
    if (claim.quantity !== quantity || !receiptInScope(claim.destination, destination) || !isSameOperation)
      throw new Refusal('Retry the pending import with its original quantity and destination.')
    this.claims.write(fileId, rowId, claim)

    const body = {
      row_id: rowId,
      quantity,
      revision: this.revisionOf(fileId),
      token: claim.token,
      destination,
      allow_extra: true,
      ...operation,
    }
    const granted = await this.request<{ token: string; destination?: ClaimDestination }>(fileId, '/claim', {
      method: 'POST',
      body,
    }).catch(error => {
      const status = statusOf(error)
      // After a 409 the claim is forgotten and the row can be tried with other values. A 429, a
      // 5xx or a broken line keeps it, so that the next try repeats the same token.
      if (status >= 400 && status < 500 && !NO_REFUSALS.includes(status))
        this.claims.forget(fileId, rowId, claim.token)
      throw error
    })
    if (receiptInScope(granted.destination ?? {}, destination)) return granted.token
    // Given back before refusing, so that the row does not stay claimed for a destination nobody
    // chose. If this fails, its own error reaches the caller instead.
    await this.release(fileId, rowId, granted.token)
    throw new Refusal('The server did not confirm the selected import destination.')
  }

  async release(fileId: string, rowId: string, token: string): Promise<void> {
    // The stored claim goes only after the server has answered, so a failed release can be
    // repeated with its token.
    await this.request(fileId, '/release', { method: 'POST', body: { row_id: rowId, token } })
    this.claims.forget(fileId, rowId, token)
  }

  private async request<Answer>(
    fileId: string,
    action: string,
    request: ImportRequest = {},
    { signal } = this.session,
  ): Promise<Answer> {
    signal.throwIfAborted()
    if (!navigator.onLine) throw new Refusal('Connect to the internet to sync shared imports.')
    const token = await readSessionToken()
    if (!token) throw new Refusal('Sign in to sync shared import files.')
    // An empty id gives an empty path, which is how `list` addresses the catalogue itself.
    const path = fileId && `/${encodeURIComponent(fileId)}${action}`
    const query = { business_id: this.businessId, branch_id: this.branchId, ...request.query }
    // A throw inside `finally` replaces the outcome, so an answer that arrives after its session
    // was aborted is dropped.
    return sendImportRequest<Answer>(path, token, 'Shared workbook request failed', {
      ...request,
      query,
      signal,
    }).finally(() => signal.throwIfAborted())
  }

  /**
   * A receipt with `shared_claim` shows that the server holds the import, so the claim need not be
   * repeated. `forget` compares tokens, so a different claim on the same row stays.
   */
  private takeState(fileId: string, { state, revision, file }: StateAnswer): SharedState {
    this.revisions.set(fileId, revision)
    if (file) this.entries.set(fileId, file)
    for (const [rowId, { receipts = [] }] of Object.entries(state.progress ?? {}))
      for (const { shared_claim } of receipts)
        if (shared_claim) this.claims.forget(fileId, rowId, shared_claim)
    return state
  }

  /**
   * Of the rows only id, row number and quantity go up, and of the receipts only those of this
   * business. Local marks such as `__sharedDirty` are not among the fields sent.
   */
  private describe({ sheets }: LoadListWorkbook, settings: FileImportSettings) {
    const { exchangeRate, calculator, columnMapping, sourceQuantities } = settings
    const progress = Object.entries(settings.progress ?? {}).map(([rowId, entry]) => [
      rowId,
      {
        ...entry,
        receipts: entry.receipts?.filter(receipt => isSameId(receipt.business_id, this.businessId)),
      },
    ])
    return {
      sheets: sheets.map(({ name, path, headerRow, rows }) => ({
        name,
        path,
        headerRow,
        rows: rows.map(({ id, row, quantity }) => ({ id, row, quantity })),
      })),
      state: {
        exchangeRate,
        calculator,
        columnMapping,
        sourceQuantities,
        progress: Object.fromEntries(progress),
      },
    }
  }
}
