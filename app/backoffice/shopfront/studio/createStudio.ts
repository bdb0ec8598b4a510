/*
 * Builds the object behind the design studio: it loads a design, saves or publishes it, uploads
 * media, and imports or exports design files. Everything goes through one shared state, and work
 * that can fail runs inside showingFailure, which turns an error into a message in that state.
 * open must run first, since it starts the load, keeps unsaved edits on the device and returns the
 * function that ends all this. A save sends the revision the edits were based on, so that the
 * server can compare it with its own.
 */
import { Refusal } from '../../../../common/refusal'
import type { MediaField, ShopDesign, ShopDesignRecord } from '../../../../common/shop/design/design'
import { sanitizeDesignLink } from '../../../../common/shop/design/links'
import { normalizeShopDesign } from '../../../../common/shop/design/normalizeShopDesign'
import {
  buildTemplateDesign,
  designOrDefault,
  type StoreNames,
} from '../../../../common/shop/design/templates'
import { saveFile } from '../../../documents/files'
import type { ServerCall } from '../../../foundation/api'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { pickFiles } from '../../../foundation/pickFiles'
import { APP_SLOT } from '../../../foundation/slot'
import type { CardProduct } from '../../../shop/renderer/storefront'
import { shopfrontManageRequest } from '../shopfrontManageRequest'
import { checkAddresses, checkMediaFiles, readDesignFile } from './designChecks'
import { createStudioState, hasUnsavedChanges, isBusy } from './studioState'
import { unsavedEditsOf } from './unsavedEdits'

export type Studio = ReturnType<typeof createStudio>

/**
 * ShopfrontStudio compares the current notice with SAVED.publish to decide whether to add a hint,
 * so the notice set after publishing must be exactly this text.
 */
export const SAVED = {
  draft: 'Draft saved. Your published store is unchanged.',
  publish: APP_SLOT === 'test' ? 'Design published to this test store.' : 'Design published to your store.',
}
const RECOVERED = 'Recovered your unsaved edits on this device.'
const RECOVERED_LATE =
  'Recovered your edits. The saved design changed in another session; export your edits and reload before saving.'
/** 40 MB over a slow line. */
const UPLOAD_LIMIT_IN_MS = 30 * 60_000

/** The studio of one person in one business: its state, and what it does with server, files and device. */
export function createStudio(userId: unknown, businessId: number) {
  const state = createStudioState()
  const { store, get, set, commit } = state
  const deviceCopy = unsavedEditsOf(userId, businessId)
  // Replaced by each open. Code that outlives an await must take the signal beforehand, or it
  // would look at the controller of a later opening.
  let life = new AbortController()

  // The signal is read at the moment of the call. One given in call is spread last and wins, so a
  // catalogue search is ended by its own caller.
  const ask = <Answer>(path: string, call?: ServerCall) =>
    shopfrontManageRequest<Answer>(path, businessId, { signal: life.signal, ...call })

  // Clears the old messages, runs the work and catches its rejection, so callers continue with the
  // lines after it even when the work failed. The signal is taken before the work starts: a
  // failure that arrives after the studio was closed is not shown, even if it has been opened
  // again since.
  async function showingFailure(work: () => Promise<unknown>): Promise<void> {
    const { signal } = life
    set({ error: '', notice: '' })
    await work().catch(error => signal.aborted || set({ error: errorMessage(error), isLoading: false }))
  }

  // A saved draft comes before the published design, and the default built from the names is the
  // last resort. The device copy is used when it differs from that base as JSON text. With recover
  // set to false the copy is not read, and the saved design replaces the edits.
  const load = (names: StoreNames, { recover = true } = {}) =>
    showingFailure(async () => {
      set({ isLoading: true })
      const record = await ask<ShopDesignRecord>('design')
      const base = designOrDefault(record.draft ?? record.published, names)
      const savedText = JSON.stringify(base)
      const copy = recover ? deviceCopy.read() : null
      const edits = copy && JSON.stringify(copy.design) !== savedText ? copy : null
      const design = edits?.design ?? base
      state.history.clear()
      // Recovered edits keep the revision they were based on. With a copy from revision 4 and a
      // server at 6, the record holds 4, the late notice appears, and the next save sends 4 as
      // expected_revision. Using 6 here would hide that the edits never saw the newer design.
      set({
        record: { ...record, revision: edits?.baseRevision ?? record.revision },
        design,
        savedText,
        selectedId: design.sections[0]?.id ?? null,
        notice: !edits ? '' : edits.baseRevision === record.revision ? RECOVERED : RECOVERED_LATE,
        isLoading: false,
      })
    })

  // Writes the design with its base revision while there are unsaved changes, and null once there
  // are none. The mark is passed only when the studio is closed, and its field is stored beside
  // the other two.
  function keepOnDevice(mark?: { dirty: true }): void {
    const { record, design } = get()
    // Without a loaded design nothing is known about the copy, and it stays.
    if (record)
      deviceCopy.write(hasUnsavedChanges(get()) ? { ...mark, baseRevision: record.revision, design } : null)
  }

  /** Until the returned function is called, which also ends every request that still runs. */
  function open(names: StoreNames): () => void {
    // An aborted controller stays aborted, so each opening needs a new one. It must be in place
    // before the listener and load below use its signal.
    life = new AbortController()
    let timer: ReturnType<typeof setTimeout> | undefined
    // A changed selection or message is ignored, because only a new design or record object
    // matters for the copy. Each such change restarts the 350 ms wait, so fast typing leads to one
    // write after the last key.
    const stopKeeping = store.subscribe((now, before) => {
      if (now.design === before.design && now.record === before.record) return
      clearTimeout(timer)
      timer = setTimeout(keepOnDevice, 350)
    })
    // Leaving the page may come before the timer does, so the copy is written at once.
    // preventDefault makes the browser ask whether to leave.
    function askBeforeLeaving(event: BeforeUnloadEvent) {
      if (!hasUnsavedChanges(get())) return
      keepOnDevice()
      event.preventDefault()
    }
    window.addEventListener('beforeunload', askBeforeLeaving, { signal: life.signal })
    void load(names)
    // The signal is aborted first, so requests that end because of it show no error. Clearing the
    // timer would lose an edit from the last 350 ms, which is why the copy is written once more at
    // the end.
    return () => {
      life.abort()
      stopKeeping()
      clearTimeout(timer)
      keepOnDevice({ dirty: true })
    }
  }

  async function save(action: 'draft' | 'publish'): Promise<void> {
    if (isBusy(get())) return
    await showingFailure(async () => {
      // The check must see the design as typed, before normalizing, and runs before isSaving is
      // set, so a refused address sends nothing.
      checkAddresses(get().design)
      set({ isSaving: true })
      const design = normalizeShopDesign(get().design)
      const body = { design, action, expected_revision: get().record?.revision }
      const record = await ask<ShopDesignRecord>('design', { method: 'PATCH', body })
      // savedText is taken from the design that was sent, not from the state at this moment, so an
      // edit made during the request does not count as saved.
      set({ record, savedText: JSON.stringify(design), notice: SAVED[action] })
    })
    // Stands after showingFailure so that it also runs when the save failed. Otherwise the studio
    // would stay busy.
    set({ isSaving: false })
  }

  const sectionOf = (id: string) => get().design.sections.find(section => section.id === id)

  /** Each file is a step of its own, so those before a failure stay. */
  async function upload(files: File[], id: string, field: MediaField): Promise<void> {
    const noun = field === 'video' ? 'video' : 'photo'
    for (const [index, file] of files.entries()) {
      set({ uploadStatus: `Uploading ${noun} ${index + 1} of ${files.length}…` })
      const body = new FormData()
      body.set('file', file)
      const answer = await ask<{ url?: string } | null>('design/media', {
        body,
        timeoutInMs: UPLOAD_LIMIT_IN_MS,
      })
      const url = sanitizeDesignLink(answer?.url, true)
      // Throwing ends the loop, so the files after this one are not sent.
      if (!url) throw new Refusal('The upload did not return a valid file. Please try again.')
      // The section is looked up again for each file, so the list includes the photos added
      // before. With two photos present and two files, the first pass stores three and the second
      // four. The other fields hold one address, which is replaced.
      state.editSection(id, { [field]: field === 'images' ? [...(sectionOf(id)?.images ?? []), url] : url })
    }
    const photos = files.length > 1 ? `${files.length} photos` : 'Photo'
    set({
      notice: `${field === 'video' ? 'Video' : photos} uploaded. Save your draft or publish when ready.`,
    })
  }

  async function pickMedia(id: string, field: MediaField): Promise<void> {
    if (isBusy(get())) return
    state.select(id)
    const accept = field === 'video' ? 'video/mp4,video/webm' : 'image/jpeg,image/png,image/webp'
    const files = await pickFiles({ accept, multiple: field === 'images' })
    const section = sectionOf(id)
    // The file dialog can stay open for long. The section may be gone by now or other work may
    // have begun, so both are checked again, and the section found here is the one whose free room
    // is counted.
    if (files.length === 0 || !section || isBusy(get())) return
    await showingFailure(async () => {
      checkMediaFiles(files, section, field)
      await upload(files, id, field)
    })
    // Runs after success and failure alike, because applyTemplate refuses as long as a status text
    // is set.
    set({ uploadStatus: '' })
  }

  // The first section is selected, since the id selected before may not exist in the new design.
  // An empty design selects nothing.
  const replaceDesign = (design: ShopDesign, notice: string) =>
    commit(design, { selectedId: design.sections[0]?.id ?? null, notice })

  const writeDesignFile = () =>
    saveFile(
      new Blob([JSON.stringify(get().design, null, 2)], { type: 'application/json' }),
      'shopfront-design.json',
    )

  return {
    ...state,
    open,
    load,
    save,
    pickMedia,
    catalogRequest: (query: string, signal: AbortSignal) =>
      ask<{ products: CardProduct[] }>(`design/products?${query}`, { signal }),
    /** False when it has to wait. */
    applyTemplate(id: string, names: StoreNames): boolean {
      if (get().uploadStatus) {
        set({ notice: 'Wait for your upload to finish before changing templates.' })
        return false
      }
      replaceDesign(
        buildTemplateDesign(id, names),
        'Template applied to your draft. Undo restores the previous design.',
      )
      return true
    },
    restorePublished: () =>
      replaceDesign(
        normalizeShopDesign(get().record?.published),
        'Published design restored into your draft. Undo is available.',
      ),
    exportFile: () => showingFailure(writeDesignFile),
    /** The edits give way only once their file is written. */
    exportAndReload: (names: StoreNames) =>
      showingFailure(() => writeDesignFile().then(() => load(names, { recover: false }))),
    async importFile(): Promise<void> {
      const [file] = await pickFiles({ accept: 'application/json,.json' })
      if (!file || isBusy(get())) return
      // The file is read and checked before replaceDesign is called, so a refused file leaves the
      // current design as it was.
      await showingFailure(async () =>
        replaceDesign(await readDesignFile(file), 'Imported into your draft. Review and save when ready.'),
      )
    },
  }
}
