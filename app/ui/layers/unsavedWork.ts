import { useEffect, useRef, useState } from 'react'
import { askBeforeUnload } from '../../foundation/askBeforeUnload'
import { currentEntry } from '../../foundation/pageHistory'
import { confirmDialog } from './confirmDialog'
import { type Layer, layersSettled, newestLayer, openLayer } from './layers'

/** Something typed that is stored nowhere yet. */
interface Work {
  /** The dialog or view that it would go with, or null: the page. */
  inside: Layer | null
  /** Only a reload would lose it. */
  outlivesPage: boolean
  hold: () => void
  letGo: () => void
  /** It is stored, or its screen has gone. */
  end: () => void
}

const held = new Set<Work>()

/** Whether a reload of this window would lose what somebody has typed. */
export const hasUnsavedWork = () => held.size > 0

/**
 * Says that there is typed work, for as long as `typed` is truthy: a form's values, say. Back, another page, another
 * branch, signing out and a reload then ask first, and updates wait. The function it gives is for whoever has just
 * stored it: nobody is asked until `typed` changes again.
 */
export function useUnsavedWork(typed: unknown, { outlivesPage = false } = {}): () => void {
  const inside = useRef<Layer | null>(null)
  const work = useRef<Work>(null)
  // By now the dialog around it is open.
  useEffect(() => {
    inside.current = newestLayer()
  }, [])
  useEffect(() => {
    if (!typed) return
    work.current = createWork(inside.current, outlivesPage)
    work.current.hold()
    return work.current.end
  }, [typed, outlivesPage])
  return () => work.current?.end()
}

/** The same for plain values in the state of a component: those that it began with were not typed. */
export function useChangedWork(values: unknown): () => void {
  const [opened] = useState(() => JSON.stringify(values))
  return useUnsavedWork(JSON.stringify(values) !== opened && values)
}

function createWork(inside: Layer | null, outlivesPage: boolean): Work {
  let isOver = false
  let release = () => {}
  const work: Work = {
    inside,
    outlivesPage,
    hold() {
      if (isOver || held.has(work)) return
      held.add(work)
      const stopAsking = askBeforeUnload()
      const closeLayer = outlivesPage ? undefined : openLayer({ isUnseen: true, onBack }, inside)
      release = () => {
        stopAsking()
        closeLayer?.()
      }
    },
    letGo() {
      if (held.delete(work)) release()
    },
    end() {
      isOver = true
      work.letGo()
    },
  }

  function onBack() {
    // Below the first page lies nothing.
    const leadsNowhere = !inside && currentEntry().depth === 0
    const isLost = (other: Work) => other.inside === inside && !other.outlivesPage
    if (!inside?.isBusy?.() && !leadsNowhere) void ask([...held].filter(isLost), () => history.back())
    return 'blocked' as const
  }
  return work
}

const LEAVING_MS = 1000

async function ask(works: Work[], leave: () => unknown): Promise<void> {
  const text = 'What you have entered here is not saved yet.'
  const question = { title: 'Leave without saving?', text, confirm: 'Leave', cancel: 'Stay', danger: true }
  if (!(await confirmDialog(question))) return
  for (const { letGo } of works) letGo()
  await layersSettled()
  try {
    await leave()
  } finally {
    // A change of branch may fail, and the form is still there.
    setTimeout(() => {
      for (const { hold } of works) hold()
    }, LEAVING_MS)
  }
}

/** A form that is being saved may lead to another page itself. */
const lostWithPage = () =>
  [...held].filter(({ inside, outlivesPage }) => !outlivesPage && !inside?.isBusy?.())

/** Opens another page, after a question when this one holds typed work. Without any, at once. */
export function leavePage(leave: () => unknown): void {
  if (lostWithPage().length === 0) return void leave()
  // "Cancel" may close a form and leave its page in one go: the form is given up, and still on its way out.
  void layersSettled().then(() => {
    const works = lostWithPage()
    return works.length > 0 ? ask(works, leave) : leave()
  })
}

/** The same for a dialog whose cross may mean "done": one in which most of what is entered is stored at once. */
export function leaveDialog(close: () => void): void {
  const inside = newestLayer()
  const works = [...held].filter(work => work.inside === inside && !work.outlivesPage)
  if (works.length > 0) void ask(works, close)
  else close()
}

/** The same for what ends all work in this window: another branch, signing out, a reload. */
export async function leaveWork(leave: () => unknown): Promise<void> {
  if (held.size > 0) await ask([...held], leave)
  else await leave()
}

/** For a reload that cannot wait for an answer. */
export async function reloadUnasked(): Promise<void> {
  for (const { end } of held) end()
  await layersSettled()
  location.reload()
}
