import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Editor } from './model/editor'

/** The editor's state for all that lies around the canvas. It is not drawn again in the frames of a drag. */
export const useSettled = (editor: Editor) =>
  useStore(
    editor.store,
    useShallow(({ settled, ...state }) => ({ ...state, design: settled })),
  )
