import { useEffect } from 'react'
import { askBeforeUnload } from '../../foundation/askBeforeUnload'
import { confirmDialog } from '../../ui/layers/confirmDialog'

let isUnfinished = false

/** While it is so, the browser asks before the page closes, and the console before another tool takes its place. */
export function useUnfinishedImport(isSo: boolean): void {
  useEffect(() => {
    if (!isSo) return
    isUnfinished = true
    const stopAsking = askBeforeUnload()
    return () => {
      isUnfinished = false
      stopAsking()
    }
  }, [isSo])
}

export async function afterLeavingImport(leave: () => void): Promise<void> {
  const question = {
    title: 'Leave this import?',
    text: 'It stops here. Products that are saved stay, and importing the same file again adds only the rest.',
    confirm: 'Leave',
    cancel: 'Stay',
    danger: true,
  }
  if (!isUnfinished || (await confirmDialog(question))) leave()
}
