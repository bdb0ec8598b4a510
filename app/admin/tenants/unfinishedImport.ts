import { useEffect } from 'react'
import { confirmDialog } from '../../ui/layers/confirmDialog'

let isUnfinished = false

/** While it is so, the browser asks before the page closes, and the console before another tool takes its place. */
export function useUnfinishedImport(isSo: boolean): void {
  useEffect(() => {
    if (!isSo) return
    const ask = (event: Event) => event.preventDefault()
    isUnfinished = true
    window.addEventListener('beforeunload', ask)
    return () => {
      isUnfinished = false
      window.removeEventListener('beforeunload', ask)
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
