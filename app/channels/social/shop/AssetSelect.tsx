import type { ReactNode } from 'react'
import { Select } from '../../../ui/controls/Select'

interface AssetSelectProps {
  label: string
  help?: ReactNode
  /** What stands there when there is nothing to choose. */
  none: string
  options: { value: string; label: string }[]
  value: string | null
  onChange: (id: string) => void
}

export function AssetSelect({ none, ...select }: AssetSelectProps) {
  const isEmpty = select.options.length === 0
  return <Select {...select} placeholder={isEmpty ? none : undefined} disabled={isEmpty} />
}

/** The wanted one where it is offered, else the first. */
export const offeredId = (options: AssetSelectProps['options'], wanted?: string | null) =>
  (options.find(({ value }) => value === wanted) ?? options[0])?.value ?? null
