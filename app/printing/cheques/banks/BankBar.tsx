import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { bank, edit, star } from '../../../ui/controls/icons'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { type Desk, useDesk } from '../desk'
import { DoneButton, ResetButton } from '../editor/LayoutButtons'
import { centerPage } from '../kept'
import { HistoryDialog } from '../screen/HistoryDialog'
import {
  deleteChequeBank,
  duplicateChequeBank,
  exportChequeLayouts,
  finishLayoutEditing,
} from './manageBanks'

const OWNER_ACTIONS: Record<string, (desk: Desk) => Promise<void>> = {
  Duplicate: duplicateChequeBank,
  Delete: deleteChequeBank,
  Export: exportChequeLayouts,
}

export function BankBar() {
  const { desk, layout, isOwner, isEditingLayout } = useDesk()
  const [isHistoryOpen, setHistoryOpen] = useState(false)
  const task = useTask()

  function changeBank() {
    if (isEditingLayout) finishLayoutEditing(desk)
    desk.set({ isPickingBank: true })
    window.scrollTo({ top: 0 })
  }

  return (
    <Card title={layout.name} icon={<Icon of={bank} />} className="[overflow-wrap:anywhere]">
      <div className="flex flex-col gap-3">
        <ToggleRow
          as="switch"
          label="Center Page"
          help="Center cheque content on the A4 page when printing"
          checked={centerPage.use()}
          onChange={centerPage.write}
        />
        <div className="flex flex-wrap gap-2">
          <Button variant="quiet" onClick={() => setHistoryOpen(true)}>
            History
          </Button>
          <Button variant="quiet" onClick={changeBank}>
            Change Bank
          </Button>
          {isEditingLayout ? (
            <DoneButton variant="quiet" />
          ) : (
            <Button
              variant="quiet"
              title={
                isOwner
                  ? 'Edit the GLOBAL default layout for this bank'
                  : 'Edit your personal layout for this bank — only you see it'
              }
              onClick={() => desk.set({ isEditingLayout: true })}
            >
              <Icon of={edit} />
              {isOwner ? 'Edit Default' : 'Edit My Layout'}
            </Button>
          )}
          <ResetButton />
          {isOwner &&
            Object.entries(OWNER_ACTIONS).map(([label, action]) => (
              <Button key={label} variant="quiet" onClick={() => task.run(() => action(desk))}>
                {label}
              </Button>
            ))}
        </div>
        <Message isFault>{task.fault}</Message>
        {layout.has_user_override && (
          <p className="flex items-center gap-1.5 text-muted text-xs">
            <Icon of={star} size={14} className="shrink-0" />
            Custom layout active — using your saved settings instead of the default.
          </p>
        )}
      </div>
      {isHistoryOpen && <HistoryDialog onClose={() => setHistoryOpen(false)} />}
    </Card>
  )
}
