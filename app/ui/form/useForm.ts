import { useRef, useState } from 'react'
import { useUnsavedWork } from '../layers/unsavedWork'
import { useTask } from './useTask'

/** For each field the sentence that says what is wrong with it, or nothing. */
export type Faults<Values> = { [Name in keyof Values]?: string | false | null }

interface FormOptions<Values> {
  /** Read once: what arrives while the form is open never replaces what is being typed. */
  initial: Values
  check?: (values: Values) => Faults<Values>
  /**
   * What it throws is shown above the fields, which keep their values. An edit stores `changes` only, and so does not
   * undo what another device has changed while the form was open.
   */
  save: (values: Values, changes: Partial<Values>) => unknown
  /** Shown for a failure that has no words of its own. */
  failure?: string
  /** False where its values are stored as they are typed. */
  holdsWork?: boolean
}

export type Form<Values extends object> = ReturnType<typeof useForm<Values>>

export function useForm<Values extends object>(options: FormOptions<Values>) {
  const { initial, check, save, failure, holdsWork = true } = options
  const [opened, setOpened] = useState(initial)
  const [values, setValues] = useState(initial)
  const [wasSubmitted, setSubmitted] = useState(false)
  const task = useTask()
  /** Since the last press of the button. */
  const typed = useRef(new Set<keyof Values>())
  const found: Faults<Values> = check?.(values) ?? {}
  // Nobody is told off for a field that he has not reached yet.
  const faults: Faults<Values> = wasSubmitted ? found : {}
  const changes: Partial<Values> = {}
  for (const name in values) if (values[name] !== opened[name]) changes[name] = values[name]
  const isChanged = Object.keys(changes).length > 0
  const letGo = useUnsavedWork(holdsWork && isChanged && values)

  function enter(several: Partial<Values>): void {
    for (const name in several) typed.current.add(name)
    setValues(before => ({ ...before, ...several }))
  }

  return {
    values,
    /** The values that the form began with. */
    initial: opened,
    faults,
    /** Why the last save failed. */
    fault: task.fault,
    isBusy: task.isBusy,
    isChanged,
    set: (several: Partial<Values>) => enter(several),
    /** For a form that stays after it was saved: it begins anew, with what is `kept` and what was typed meanwhile. */
    reset(kept: Partial<Values> = {}) {
      const anew = { ...opened, ...kept }
      setOpened(anew)
      setValues(now => {
        const next = { ...anew }
        for (const name of typed.current) next[name] = now[name]
        return next
      })
      setSubmitted(false)
    },
    /** What a field of the kit needs: `<TextField label="Name" {...form.field('name')} />`. */
    field: <Name extends keyof Values>(name: Name) => ({
      value: values[name],
      onChange: (value: Values[Name]) => enter({ [name]: value } as unknown as Partial<Values>),
      fault: faults[name] || undefined,
    }),
    /** The same for a `ToggleRow`. */
    toggle: (name: keyof Values) => ({
      checked: values[name] === true,
      onChange: (checked: boolean) => enter({ [name]: checked } as Partial<Values>),
    }),
    /** For a form in steps: whether the present one may be left. If not, its faults show. */
    passes(): boolean {
      const isSound = !Object.values(found).some(Boolean)
      setSubmitted(!isSound)
      return isSound
    },
    /** True when it was saved. */
    async submit(): Promise<boolean> {
      setSubmitted(true)
      if (Object.values(found).some(Boolean)) return false
      if (!task.isBusy) typed.current.clear()
      const isSaved = await task.run(() => save(values, changes), failure)
      if (isSaved) letGo()
      return isSaved
    },
  }
}
