/*
 * Connects the design being edited with the template store, the printer and files. It tracks three
 * things: the design as opened, the design as last saved, and the identity under which the store
 * knows it. Saving checks the design, asks before replacing a version stored by others, writes,
 * and then moves identity and saved state forward. Import changes the editor alone and needs a
 * save to last; export and test print use the current design, saved or not.
 */
import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { getTemplateV2, isChangedOnServer, saveTemplateV2 } from '../../../data/labels/templateStore'
import { saveFile } from '../../../documents/files'
import { pickFiles } from '../../../foundation/pickFiles'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { useUnsavedWork } from '../../../ui/layers/unsavedWork'
import { validateTemplatePageFit } from '../engine/layout/cellGrid'
import type { Editor } from './model/editor'
import { requireCellSize } from './model/sheet'
import { applyTemplateFile, buildTemplateFile, templateFileName } from './model/templateFile'
import { tell, tellFault } from './tell'
import { testPrintDesign } from './testPrintDesign'

export type DesignActions = ReturnType<typeof useDesignActions>

/**
 * Compares by content, since editing back to the saved state gives a new object. The order of keys
 * counts, and a field set to undefined equals a missing one.
 */
const isAlike = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

const identityOf = ({ id, created_at, updated_at }: BarcodeTemplateV2) => ({ id, created_at, updated_at })

const CHANGED_ELSEWHERE = {
  title: 'This template was changed meanwhile',
  text: 'Another device or window has saved it since you opened it. Replacing loses that version. To keep both, go back, export this design, and import it into a new template.',
  confirm: 'Replace',
  cancel: 'Go back',
  danger: true,
}

/** What reaches beyond the design in memory: the store, the printer and files. */
export function useDesignActions(editor: Editor, onSaved: () => void) {
  const current = () => editor.store.getState().design
  // The state has no setter, so this remains the very object from the first render. `isChanged`
  // depends on that, as it compares by reference.
  const [opened] = useState(current)
  // Beside the design, not in it: an undo to before the first save must not make the next one a second template.
  const identity = useRef(identityOf(opened))
  // A design without an id was never stored, so nothing counts as saved yet.
  const [saved, setSaved] = useState(opened.id ? opened : undefined)
  const isClean = useStore(editor.store, state => isAlike(state.settled, saved))
  // A new, untouched template is neither clean nor changed: there is something to save, but
  // nothing to lose by leaving.
  const isChanged = useStore(editor.store, state => state.settled !== opened) && !isClean
  const [saving, printing] = [useTask(), useTask()]

  useUnsavedWork(isChanged)

  /** Null when somebody else's version is to stay. */
  async function besideOthers(design: BarcodeTemplateV2): Promise<BarcodeTemplateV2 | null> {
    const { id, updated_at } = identity.current
    const stored = id ? await getTemplateV2(id) : null
    // Nothing is stored under this id, or there is no id yet, so there is nobody to ask about.
    if (!stored) return design
    // The server is asked only if the local copy still bears the known time stamp; a different
    // stamp already settles the matter.
    const isOther = stored.updated_at !== updated_at || (await isChangedOnServer(stored.id))
    if (isOther && !(await confirmDialog(CHANGED_ELSEWHERE))) return null
    // Others may have chosen the branch's default since. Only a choice that was made here changes it.
    return design.is_default === saved?.is_default ? { ...design, is_default: stored.is_default } : design
  }

  /** True when what is on the screen is stored. What was changed meanwhile was not sent, and is not. */
  async function save(): Promise<boolean> {
    let isStored = false
    await saving.run(async () => {
      try {
        // Taken once, before anything is awaited. Editing can go on during the save, and the
        // checks, the write and the saved state must all concern the same design.
        const sent = current()
        requireCellSize(sent)
        validateTemplatePageFit(sent)
        const agreed = await besideOthers(sent)
        if (!agreed) return
        // The identity is spread last so that it wins over the one in the design, which an undo
        // may have set back.
        const { template, serverSaved, error } = await saveTemplateV2(
          { ...agreed, ...identity.current },
          () => setSaved(sent),
        )
        // Has to follow each write: with the old time stamp, the next save would take our own
        // version for somebody else's.
        identity.current = identityOf(template)
        setSaved(sent)
        onSaved()
        // False if the design was edited while the save ran, even though the save succeeded. It
        // also stays false after a refusal, a failure or "Go back".
        isStored = isAlike(sent, current())
        if (serverSaved) tell('Template saved to server')
        else tellFault(`Saved on this device only — server sync failed${error ? `: ${error}` : ''}`)
      } catch (error) {
        tellFault(error, 'Save failed')
      }
    })
    return isStored
  }

  async function importFile() {
    const [file] = await pickFiles({ accept: 'application/json,.json' })
    if (!file) return
    const text = await file.text()
    // The design is read after the file has been picked and loaded, so that edits made in the
    // meantime are the base for the import.
    editor.updateTemplate(applyTemplateFile(current(), text))
    tell('Template imported. Save to keep it on this design.')
  }

  async function exportFile() {
    const text = JSON.stringify(buildTemplateFile(current()), null, 2)
    await saveFile(new Blob([text], { type: 'application/json' }), templateFileName(current()))
    tell('Template exported')
  }

  return {
    isClean,
    isSaving: saving.isBusy,
    isPrinting: printing.isBusy,
    save,
    // Has no catch of its own because `testPrintDesign` reports its failures itself.
    testPrint: () => printing.run(() => testPrintDesign(current())),
    importFile: () => importFile().catch(error => tellFault(error, 'Could not import that file')),
    exportFile: () => exportFile().catch(error => tellFault(error, 'Could not export the template')),
  }
}
