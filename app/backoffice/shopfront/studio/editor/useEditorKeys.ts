/*
 * Listens for the studio's shortcuts on the whole document and ties the open panel to the page's
 * history. Escape and Back both end in setting `panel` to `preview`.
 */
import { useEffect } from 'react'
import { usePageModalHistory } from '../../../../ui/layers/usePageModalHistory'
import { useStudio } from '../useStudio'

const TYPED_INTO = 'input, textarea, [contenteditable]'
const CHOSEN_FROM = '[role=combobox], [role=listbox]'

/** Undo and redo; Escape and Back lead from the list or the inspector to the preview. */
export function useEditorKeys(): void {
  const { studio, state } = useStudio()
  usePageModalHistory({
    page: 'shopfront',
    modalPrefix: 'shopfront-studio-panel-',
    overlayDepth: state.panel === 'preview' ? 0 : 1,
    tryDismiss() {
      studio.set({ panel: 'preview' })
      return true
    },
  })

  // The handler asks `studio.get()` rather than the rendered `state`, so one listener serves for
  // as long as the studio stays the same. The cleanup also puts the panel back to `preview`.
  useEffect(() => {
    function onKey(event: KeyboardEvent) {
      // `target` would be the preview's host for every text inside it.
      const [origin] = event.composedPath()
      const isIn = (places: string) => origin instanceof Element && origin.closest(places) !== null
      // Text fields keep the browser's own undo, and a key that something else has handled is left
      // alone.
      if (event.defaultPrevented || isIn(TYPED_INTO)) return
      if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'z') {
        event.preventDefault()
        studio.step(event.shiftKey ? 'redo' : 'undo')
      } else if (event.key === 'Escape' && studio.get().panel !== 'preview' && !isIn(CHOSEN_FROM)) {
        event.preventDefault()
        event.stopPropagation()
        studio.set({ panel: 'preview' })
      }
    }
    document.addEventListener('keydown', onKey)
    return () => {
      document.removeEventListener('keydown', onKey)
      studio.set({ panel: 'preview' })
    }
  }, [studio])
}
