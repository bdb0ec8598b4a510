import { type ReactNode, useEffect, useRef } from 'react'
import { classes } from '../classes'
import { IconButton } from '../controls/IconButton'
import { close } from '../controls/icons'

interface MessageProps {
  isFault?: boolean
  /** Adds the button that takes the message away. */
  onClose?: () => void
  closeName?: string
  /** Plain text that answers a button, which may stand far below: the page scrolls to it. */
  comesIntoSight?: boolean
  children: ReactNode
}

/** What went wrong, or what has just happened, above the fields it concerns. */
export function Message({
  isFault,
  onClose,
  closeName = 'Close',
  comesIntoSight = false,
  children,
}: MessageProps) {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (comesIntoSight && children) element.current?.scrollIntoView({ block: 'center' })
  }, [comesIntoSight, children])
  // Of several parts each may be missing.
  if (![children].flat().some(Boolean)) return null
  return (
    <div
      ref={element}
      role={isFault ? 'alert' : 'status'}
      className={classes(
        'flex items-center justify-between gap-2 rounded-control px-3 py-2.5 text-sm [overflow-wrap:anywhere]',
        isFault ? 'bg-bad-soft text-bad' : 'bg-good-soft text-good',
      )}
    >
      <p className="min-w-0">{children}</p>
      {onClose && <IconButton name={closeName} icon={close} size="sm" onClick={onClose} />}
    </div>
  )
}
