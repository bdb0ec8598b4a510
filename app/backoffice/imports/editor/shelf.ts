import { createStore } from 'zustand'
import type { CatalogFile } from '../../../../common/imports/catalog'
import { isSameId } from '../../../../common/imports/receipts'
import { checkSharedFiles, openWorkbook, restoreWorkbook } from './files'
import type { Importer } from './request'
import { createWorkspace, type Workspace } from './workspace'

interface ShelfState {
  /** One for each listed file, those of the user's own business first. */
  lists: readonly Workspace[]
  /** Whose mapping, rates and progress are shown. */
  chosen: Workspace
  isReading: boolean
}

const isListOf = ({ request, destination }: Workspace, file: Pick<CatalogFile, 'fileId' | 'businessId'>) =>
  request.file?.fileId === file.fileId && isSameId(destination.source_business_id, file.businessId)

/** A file that was found on the device alone says neither whose it is nor when it came. */
const isSameKind = ({ request }: Workspace, file: CatalogFile) =>
  Boolean(request.file?.revision) === Boolean(file.revision)

/** All load lists within reach, each at work by itself, so that their items can stand in one list. */
export function createShelf(user: Importer) {
  /** Takes new files while there is no other. */
  const desk = createWorkspace(user, { kind: 'upload' })
  const store = createStore<ShelfState>(() => ({ lists: [], chosen: desk, isReading: false }))
  const { getState: get, setState: set } = store
  const read = new Set<Workspace>()
  const isOwn = (list: Workspace) => list.destination.source_business_id === user.business_id
  const isIdle = (list: Workspace) => !list.get().busy && !list.get().draft
  let wanted: string | undefined

  /** One after another: each is unpacked whole. */
  async function readLists(): Promise<void> {
    if (get().isReading) return
    set({ isReading: true })
    for (;;) {
      const { lists, chosen } = get()
      const next = [chosen, ...lists].find(list => list !== desk && !read.has(list))
      if (!next) break
      read.add(next)
      await restoreWorkbook(next)
    }
    set({ isReading: false })
  }

  /** The files that the server lists now, or those on this device while it cannot be asked. */
  function take(files: readonly CatalogFile[]): void {
    const before = get().lists
    const listed = files.map(file => {
      const known = before.find(list => isListOf(list, file) && (!isIdle(list) || isSameKind(list, file)))
      const revision = known?.client.files().find(({ fileId }) => fileId === file.fileId)?.revision
      if (known && revision !== file.revision && read.has(known) && isIdle(known))
        void checkSharedFiles(known)
      return known ?? createWorkspace(user, { kind: 'settings', file })
    })
    // What somebody is filling in stays, and is refused when he saves it.
    const inUse = before.filter(list => !listed.includes(list) && !isIdle(list))
    const all = [...listed, ...inUse]
    const lists = [...all.filter(isOwn), ...all.filter(list => !isOwn(list))]
    for (const list of before) if (!lists.includes(list)) list.close()
    const added = lists.find(list => list.request.file?.fileId === wanted)
    if (added) wanted = undefined
    const { file } = get().chosen.request
    const same = lists.includes(get().chosen)
      ? get().chosen
      : file && lists.find(list => isListOf(list, file))
    const chosen = added ?? same ?? lists[0] ?? desk
    set({ lists, chosen })
    void readLists()
  }

  return {
    store,
    desk,
    take,
    choose: (chosen: Workspace) => set({ chosen }),
    /** Those that could not be read get another chance. */
    retry(): void {
      for (const list of get().lists) if (!list.get().open && !list.get().busy) read.delete(list)
      void readLists()
    },
    /** For a file that was just added or connected: shows it as soon as it is listed. */
    async show(file: Parameters<typeof openWorkbook>[1]): Promise<void> {
      const known = get().lists.find(list => isOwn(list) && list.request.file?.fileId === file.fileId)
      wanted = known ? undefined : file.fileId
      if (!known) return
      set({ chosen: known })
      await openWorkbook(known, file)
    },
    open: () => desk.client.open(),
    close(): void {
      for (const list of [desk, ...get().lists]) list.close()
      // What was not read yet is no longer wanted.
      set({ lists: [], chosen: desk })
    },
  }
}
