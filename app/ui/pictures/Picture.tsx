import { useState } from 'react'
import { classes } from '../classes'
import { Icon } from '../controls/Icon'
import { box } from '../controls/icons'

interface PictureProps {
  address: string | null | undefined
  /** Stands in its place when there is none, or when it cannot be had. */
  icon?: string
  /** Nothing of it is cut off to fill the place. */
  isWhole?: boolean
  /** Gives it its size. */
  className: string
}

/** A photo beside words that say what it shows. */
export function Picture({ address, icon = box, isWhole, className }: PictureProps) {
  const [missing, setMissing] = useState('')
  if (!address || missing === address) {
    return (
      <span className={classes('grid shrink-0 place-items-center bg-raised text-muted', className)}>
        <Icon of={icon} size={22} />
      </span>
    )
  }
  return (
    <img
      src={address}
      alt=""
      loading="lazy"
      decoding="async"
      className={classes('shrink-0', isWhole ? 'object-contain' : 'object-cover', className)}
      onError={() => setMissing(address)}
    />
  )
}
