import { useState } from 'react'
import { useTask } from '../../../ui/form/useTask'

export type PanelActions = ReturnType<typeof usePanelActions>

/** One action of the panel at a time. Its outcome is shown in the section `at` which it began: the page is long. */
export function usePanelActions(onDone: () => void = () => {}) {
  const { isBusy, fault, run } = useTask()
  const [{ place, notice }, setOutcome] = useState({ place: '', notice: '' })
  return {
    isBusy,
    at: (section: string) => ({
      fault: place === section ? fault : '',
      notice: place === section ? notice : '',
      act: (work: () => unknown, notice = '') =>
        run(async () => {
          setOutcome({ place: section, notice: '' })
          await work()
          setOutcome({ place: section, notice })
          onDone()
        }, 'Could not complete this request.'),
    }),
  }
}

export type Act = ReturnType<PanelActions['at']>['act']
