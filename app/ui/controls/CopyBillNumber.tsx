/*
 * Shows a bill number as a button that copies it and says so for a moment.
 */
import { type MouseEvent, useEffect, useState } from 'react'
import { classes } from '../classes'
import { copyText } from './copyText'

/** A bill number that copies itself when pressed; a clickable row around it does not notice. */
export function CopyBillNumber({ number, className }: { number: unknown; className?: string }) {
  const text = billNumberLabel(number)
  const [isCopied, setCopied] = useState(false)

  // Runs the 900 ms from a successful copy; the cleanup stops the timer if the button goes away
  // first.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), 900)
    return () => clearTimeout(timer)
  }, [isCopied])

  async function copy(event: MouseEvent) {
    event.stopPropagation()
    event.preventDefault()
    if (text && (await copyText(text))) setCopied(true)
  }
  return (
    <button type="button" className={classes('ui-copy', className)} title="Copy bill number" onClick={copy}>
      {isCopied ? 'Copied' : text || 'N/A'}
    </button>
  )
}

/**
 * 42 and "#42" both give "#42". Null, blanks and the two placeholder texts give an empty text,
 * which shows as N/A and is not copied.
 */
function billNumberLabel(number: unknown): string {
  const text = String(number ?? '').trim()
  if (text === '' || text === 'N/A' || text === 'Sale details') return ''
  return text.startsWith('#') ? text : `#${text}`
}
