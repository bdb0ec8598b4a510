import type { RefObject } from 'react'
import { useLayerKeys } from './useLayerKeys'

/**
 * The keys of the dialog around an element, wherever the focus is: a button that is disabled while something is
 * checked loses it. The answer says whether the key meant something.
 */
export function useDialogKeys(
  inside: RefObject<HTMLElement | null>,
  press: (key: string, atMs: number) => boolean,
): void {
  useLayerKeys(inside, event => {
    if (!event.repeat && press(event.key, event.timeStamp)) event.preventDefault()
  })
}
