import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'
import type { AddressLabelLayout } from './sheets/layouts'

interface LayoutPictureProps {
  layout: AddressLabelLayout
  /** Gives it its height. */
  className: string
  /** What stands in a cell, counted from 1. */
  renderCell?: (number: number) => ReactNode
}

/** An A4 sheet in its orientation, divided into its cells. */
export function LayoutPicture({ layout, className, renderCell }: LayoutPictureProps) {
  return (
    <span
      className={classes('grid shrink-0 auto-rows-fr border-t border-l', className)}
      style={{
        aspectRatio: layout.widthMm / layout.heightMm,
        gridTemplateColumns: `repeat(${layout.columns}, 1fr)`,
      }}
    >
      {Array.from({ length: layout.cells }, (_, place) => place + 1).map(number => (
        <span key={number} className="grid place-content-center border-r border-b text-center">
          {renderCell?.(number)}
        </span>
      ))}
    </span>
  )
}
