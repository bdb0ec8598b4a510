/*
 * Holds what the lab tabs share: their common props, toasts, a request hook, a JSON viewer and an
 * image field with preview. The hook turns success and failure alike into one stored result, which
 * the tabs pass on to their messages and to the viewer.
 */
import { useState } from 'react'
import type { MetaStatus } from '../../../../common/social/answers'
import type { ServerCall } from '../../../foundation/api'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { TextField, type TextFieldProps } from '../../../ui/form/TextField'
import { useTask } from '../../../ui/form/useTask'
import { askServer } from '../metaService'

export interface Lab {
  businessId: number
  status: Partial<MetaStatus>
}

/** A new one takes the place of the last. */
export const tell = (message: string, type: 'success' | 'error' | 'info' = 'error') =>
  showToast(message, { type, topic: 'metaLab', duration: 4000 })

/** One request at a time, and its last answer. A failure is an answer too, with its `detail`. */
export function useLabCall<Answer>() {
  type Result = Partial<Answer & { detail: string }>
  const [result, setResult] = useState<Result | null>(null)
  const { run, isBusy } = useTask()
  const call = (path: string, options?: ServerCall, then?: (result: Result) => void) =>
    run(async () => {
      // Clears the old answer first, so that it is not taken for the answer to the request now
      // running.
      setResult(null)
      // Options are spread last, so a caller can replace the fallback text.
      const answer = await askServer<Result>(path, { fallback: 'Failed', ...options }).catch(
        error => ({ detail: errorMessage(error) }) as Result, // every field is optional
      )
      setResult(answer)
      // Runs after failures too, so callbacks must test the answer before reporting success.
      then?.(answer)
    })
  return { result, isBusy, call }
}

export function RawJsonViewer({ result, isTall }: { result: unknown; isTall?: boolean }) {
  // Kept even while result is null, so a viewer left open is open again for the next answer.
  const [isOpen, setOpen] = useState(false)
  if (!result) return null
  return (
    <div>
      <Button variant="ghost" size="sm" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {isOpen ? '▾ Hide' : '▸ Show'} raw JSON
      </Button>
      {isOpen && (
        <pre
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
          tabIndex={0}
          className={classes(
            'mt-2 overflow-auto rounded-control bg-raised p-3 text-xs',
            isTall ? 'max-h-[500px]' : 'max-h-[320px]',
          )}
        >
          {JSON.stringify(result, null, 2)}
        </pre>
      )}
    </div>
  )
}

export function ImageField(field: Omit<TextFieldProps, 'label'>) {
  // Remembers the address that failed, not a mere flag: editing the address brings the preview
  // back, without any reset.
  const [missing, setMissing] = useState('')
  const address = field.value.trim()
  return (
    <>
      <TextField label="Image URL *" placeholder="https://example.com/photo.jpg" {...field} />
      {address.startsWith('https://') && address !== missing && (
        <img
          src={address}
          alt="Preview"
          className="max-h-40 rounded-control"
          onError={() => setMissing(address)}
        />
      )}
    </>
  )
}
