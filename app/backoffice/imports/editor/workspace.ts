import { createStore } from 'zustand'
import type { CatalogFile } from '../../../../common/imports/catalog'
import type { FileImportSettings } from '../../../../common/imports/fileSettings'
import type { LoadListWorkbook } from '../../../../common/imports/loadList'
import { Refusal } from '../../../../common/refusal'
import type { Product } from '../../../data/products/product'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { inOneWindow } from '../../../foundation/inOneWindow'
import type { RowDraft } from '../rows/rowDraft'
import { createSettingsSync } from '../sharing/settingsSync'
import { SharedImportClient } from '../sharing/sharedImportClient'
import {
  getImportFile,
  getImportProgress,
  type ImportFileRecord,
  updateImportProgress,
  userKeyOf,
} from '../store/fileStore'
import type { createSource } from './createSource'
import type { Importer, WorkspaceRequest } from './request'

export interface OpenFile {
  file: Omit<ImportFileRecord, 'bytes'>
  /** As it was read: neither mapped nor raised. */
  workbook: Pick<LoadListWorkbook, 'sheets'>
  /** What its cards show of it. */
  source: ReturnType<typeof createSource>
}

export interface WorkspaceState {
  open: OpenFile | null
  /** What the server says of the open file. */
  listed?: CatalogFile
  settings: FileImportSettings
  products: readonly Product[]
  /** `image` is what a new product begins with. */
  draft: (RowDraft & { image?: string }) | null
  busy: boolean
  /** Counts what people do, so that work in the background can tell that its result is out of date. */
  generation: number
  error: string
  notice: string
  status: string
}

export type Workspace = ReturnType<typeof createWorkspace>

/** The work on one workbook of the source business, whose goods go to the user's own business and branch. */
export function createWorkspace(user: Importer, request: WorkspaceRequest) {
  const { businessId = user.business_id, branchId = user.branch_id } = request.file ?? {}
  const store = createStore<WorkspaceState>(() => ({
    open: null,
    settings: {},
    products: [],
    draft: null,
    busy: false,
    generation: 0,
    error: '',
    notice: '',
    status: '',
  }))
  const { getState: get, setState: set } = store
  const userKey = userKeyOf(user.id, businessId)
  const client = new SharedImportClient(user.id, businessId, branchId)
  const destination = {
    business_id: user.business_id,
    branch_id: user.branch_id,
    user_id: user.id,
    email: user.email,
    source_business_id: businessId,
    source_branch_id: branchId,
  }
  const sync = createSettingsSync({
    client,
    destination,
    read: fileId => getImportProgress(userKey, fileId),
    update: (fileId, change) => updateImportProgress(userKey, fileId, change),
    setStatus: status => set({ status }),
  })
  const touch = () => set({ generation: get().generation + 1 })

  /** One operation at a time; a second is refused. */
  async function alone<Result>(work: () => Promise<Result>): Promise<Result> {
    if (get().busy) throw new Refusal('An import is already being saved.')
    touch()
    set({ busy: true, error: '', notice: '' })
    try {
      return await work()
    } finally {
      set({ busy: false })
    }
  }

  /** For a button: a second press does nothing, and a failure is shown. */
  async function run(work: () => Promise<unknown>, describe = (message: string) => message): Promise<void> {
    if (!get().busy) await alone(work).catch(error => set({ error: describe(errorMessage(error)) }))
  }

  const idle = () =>
    new Promise<void>(resolve => {
      if (!get().busy) return resolve()
      const stop = store.subscribe(({ busy }) => {
        if (busy) return
        stop()
        resolve()
      })
    })

  function requireOpen(): OpenFile {
    const { open } = get()
    if (!open) throw new Refusal('Open the workbook before changing its import progress.')
    return open
  }

  let held: WeakRef<ImportFileRecord> | undefined
  /** The open workbook. It lies in the store, since the photos of many open lists would fill a phone's memory. */
  async function readFile(): Promise<ImportFileRecord> {
    const { fileId } = requireOpen().file
    const known = held?.deref()
    if (known?.fileId === fileId) return known
    const file = await getImportFile(userKey, fileId)
    if (!file) throw new Refusal('The selected workbook is no longer saved on this device.')
    held = new WeakRef(file)
    return file
  }

  store.subscribe((now, before) => {
    if (now.open !== before.open) before.open?.source.clear()
  })
  function close(): void {
    client.close()
    get().open?.source.clear()
  }

  /** Keeps the other windows from the open file's progress, and from the file on disk. */
  async function locked<Result>(work: () => Promise<Result>): Promise<Result> {
    return inOneWindow(`tavro-import:${requireOpen().file.fileId}`, work)
  }

  return {
    ...{ user, request, userKey, client, sync, destination },
    ...{ store, get, set, touch, alone, run, idle, requireOpen, readFile, locked, close },
  }
}
