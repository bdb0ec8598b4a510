import { Button } from '../controls/Button'

/** For pages outside the workspace, whose own header says the same. */
export function PageHeader({ title, onBack }: { title: string; onBack: () => void }) {
  return (
    <header className="ui-page-header">
      <Button variant="ghost" size="sm" aria-label="Back" onClick={onBack}>
        ← Back
      </Button>
      <h1>{title}</h1>
    </header>
  )
}
