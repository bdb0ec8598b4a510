/*
 * Wraps the common button for use with an icon alone, taking its spoken name and tooltip from one
 * required text.
 */
import type { ComponentProps } from 'react'
import { classes } from '../classes'
import { Button, type ButtonLook } from './Button'
import { Icon } from './Icon'

interface IconButtonProps
  extends Omit<ButtonLook, 'block'>,
    Omit<ComponentProps<'button'>, 'name' | 'children'> {
  /** What the button does, for those who cannot see the icon; also its tooltip. */
  name: string
  icon: string
  iconSize?: number
}

export function IconButton({
  name,
  icon,
  iconSize = 18,
  variant = 'ghost',
  className,
  busy,
  ...rest
}: IconButtonProps) {
  // `rest` comes first, so a caller's own `title` cannot replace `name`. While busy the icon gives
  // way to the spinner that `Button` draws.
  return (
    <Button
      {...rest}
      variant={variant}
      busy={busy}
      aria-label={name}
      title={name}
      className={classes('ui-btn--icon', className)}
    >
      {!busy && <Icon of={icon} size={iconSize} />}
    </Button>
  )
}
