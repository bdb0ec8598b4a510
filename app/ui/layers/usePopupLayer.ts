import { useEffect, useState } from 'react'
import { openLayer } from './layers'

/** Open state of a menu or a list of choices, which thereby closes on Escape and Back before what lies under it. */
export function usePopupLayer(hasContent = true) {
  const [isWanted, setOpen] = useState(false)
  const open = isWanted && hasContent
  useEffect(() => {
    if (!open) return
    const close = () => setOpen(false)
    return openLayer({
      onEscape: close,
      onBack: () => {
        close()
        return true
      },
    })
  }, [open])
  return { open, onOpenChange: setOpen }
}
