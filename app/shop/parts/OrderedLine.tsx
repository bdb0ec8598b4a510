import { Photo } from './Photo'

interface OrderedLineProps {
  photo: string | null
  name: string
  note: string
  amount: string
}

/** The name has the whole width: beside a large amount it would break after every word. */
export function OrderedLine({ photo, name, note, amount }: OrderedLineProps) {
  return (
    <li className="flex items-start gap-3">
      <Photo address={photo} className="w-12 rounded-small bg-raised" />
      <span className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-3">
        <span className="w-full">{name}</span>
        <span className="text-sm text-muted">{note}</span>
        <span className="ml-auto font-medium tabular-nums">{amount}</span>
      </span>
    </li>
  )
}
