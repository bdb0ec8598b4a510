import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { bank } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { useDesk } from '../desk'
import { addChequeBank } from './manageBanks'

export function BankPicker() {
  const { desk, layouts, layout, loadFault, isOwner } = useDesk()
  const adding = useTask()
  return (
    <Card title="Select Bank">
      {layouts.length === 0 ? (
        <p role="status" className="text-muted">
          Loading banks…
        </p>
      ) : (
        <div className="flex flex-col items-start gap-3">
          <Message isFault>{loadFault}</Message>
          <div className="grid w-full grid-cols-[repeat(auto-fill,minmax(240px,1fr))] gap-2">
            {layouts.map(({ id, name }) => (
              <button
                key={id}
                type="button"
                aria-pressed={id === layout.id}
                className="flex min-h-14 items-center gap-3 rounded-control border border-line px-3 py-2 text-left [overflow-wrap:anywhere] hover:bg-raised aria-pressed:border-accent aria-pressed:bg-raised"
                onClick={() => desk.set({ activeId: id, isEditingLayout: false, isPickingBank: false })}
              >
                <Icon of={bank} className="shrink-0 text-muted" />
                {name}
              </button>
            ))}
          </div>
          {isOwner && (
            <Button
              variant="quiet"
              busy={adding.isBusy}
              onClick={() => adding.run(() => addChequeBank(desk))}
            >
              + Add Bank
            </Button>
          )}
        </div>
      )}
    </Card>
  )
}
