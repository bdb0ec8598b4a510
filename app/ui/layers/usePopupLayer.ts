import { useEffect, useEffectEvent, useState } from 'react'
import { openLayer } from './layers'

/** Open state of a menu or a list of choices, which thereby closes on Escape and Back before what lies under it. */
export function usePopupLayer(hasContent = true, onGiveUp?: () => void) {
  const [isWanted, setOpen] = useState(false)
  const open = isWanted && hasContent
  const close = useEffectEvent(() => {
    setOpen(false)
    onGiveUp?.()
  })
  useEffect(() => {
    if (!open) return
    return openLayer({
      onEscape: () => close(),
      onBack: () => {
        close()
        return true
      },
    })
  }, [open])
  return { open, onOpenChange: setOpen }
}
