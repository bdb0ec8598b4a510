import { type ReactNode, useState } from 'react'
import { resolveShopMediaUrl } from '../../../common/shop/design/links'
import { classes } from '../../ui/classes'
import { Icon } from '../../ui/controls/Icon'
import { bag } from '../../ui/controls/icons'

interface PhotoProps {
  address: string | null | undefined
  alt?: string
  /** Gives the width: the square is there before the picture, so that nothing jumps. */
  className: string
  /** All of the picture, not a square out of it. */
  isWhole?: boolean
  placeholder?: ReactNode
}

export function Photo({ address, alt = '', className, isWhole, placeholder }: PhotoProps) {
  const url = resolveShopMediaUrl(address, true)
  const [failed, setFailed] = useState('')
  return (
    <span
      className={classes(
        'relative grid aspect-square shrink-0 place-items-center overflow-hidden',
        className,
      )}
    >
      {url && url !== failed ? (
        <img
          src={url}
          alt={alt}
          loading={isWhole ? 'eager' : 'lazy'}
          decoding="async"
          className={classes('absolute inset-0 size-full', isWhole ? 'object-contain' : 'object-cover')}
          onError={() => setFailed(url)}
        />
      ) : (
        (placeholder ?? <Icon of={bag} className="size-1/3 max-w-20 text-muted opacity-50" />)
      )}
    </span>
  )
}

export const initialOf = (name: string) => [...name.trim()][0]?.toUpperCase() ?? ''

/** A logo, or the first letter of the name. */
export function Emblem({ name, logo, className }: { name: string; logo?: string | null; className: string }) {
  return (
    <Photo
      address={logo}
      className={classes('rounded-full font-semibold', className)}
      placeholder={<span aria-hidden="true">{initialOf(name) || 'S'}</span>}
    />
  )
}
