import { createStore } from 'zustand/vanilla'
import type { ShopDesign, ShopDesignRecord, ShopDesignSection } from '../../../../common/shop/design/design'
import { normalizeShopDesign } from '../../../../common/shop/design/normalizeShopDesign'
import { createHistory } from '../../../ui/designers/createHistory'

export interface StudioState {
  /** Null until the first load has succeeded. Its `revision` is the one that the edits started from. */
  record: ShopDesignRecord | null
  /** As it was typed: only saving puts it within its bounds. */
  design: ShopDesign
  /** The JSON text of the design that was last loaded or saved. */
  savedText: string
  isLoading: boolean
  isSaving: boolean
  /** How far the running upload is. */
  uploadStatus: string
  error: string
  notice: string
  selectedId: string | null
  previewSize: 'desktop' | 'mobile'
  panel: 'layers' | 'preview' | 'style'
  inspectorTab: 'section' | 'theme'
}

export const hasUnsavedChanges = (state: StudioState) =>
  state.record !== null && JSON.stringify(state.design) !== state.savedText

export const isBusy = (state: StudioState) => state.isSaving || state.uploadStatus !== ''

/** The design that is being edited, with its steps back and forth. */
export function createStudioState() {
  const store = createStore<StudioState>(() => ({
    record: null,
    design: normalizeShopDesign(),
    savedText: '',
    isLoading: true,
    isSaving: false,
    uploadStatus: '',
    error: '',
    notice: '',
    selectedId: null,
    previewSize: 'desktop',
    panel: 'preview',
    inspectorTab: 'section',
  }))
  const { getState: get, setState: set } = store
  const history = createHistory<ShopDesign>(40)

  /** Every change of the design comes through here. */
  function commit(fields: Partial<ShopDesign>, beside: Partial<StudioState> = {}): void {
    const before = get().design
    const design = { ...before, ...fields }
    if (JSON.stringify(design) !== JSON.stringify(before)) history.remember(before)
    set({ ...beside, design })
  }

  return {
    store,
    get,
    set,
    history,
    commit,
    step(way: 'undo' | 'redo'): void {
      if (!isBusy(get())) set({ design: history[way](get().design) })
    },
    select: (selectedId: string) => set({ selectedId, inspectorTab: 'section' }),
    editSection(id: string, fields: Partial<ShopDesignSection>): void {
      commit({ sections: get().design.sections.map(one => (one.id === id ? { ...one, ...fields } : one)) })
    },
  }
}
