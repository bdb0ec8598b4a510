/*
 * Frames the pages that an AI application's links lead to, and decides from the state of the visit
 * what such a page shows. The page's own content is a function of the record, so it is called only
 * once there is one.
 */
import type { ComponentType, ReactNode } from 'react'
import { SignIn } from '../../auth/screens/SignIn'
import { APP_SLOT } from '../../foundation/slot'
import { Message } from '../../ui/form/Message'
import type { Visit } from './mcpRequest'

export const APP_TITLE = APP_SLOT === 'test' ? 'Tavro Test' : 'Tavro'

/** Dresses a page as this person has chosen; that is known on a higher floor. */
export type Look = ComponentType<{ userId?: number; children: ReactNode }>

interface VisitPageProps<Shown> {
  Look: Look
  title: string
  checking: string
  visit: Visit<Shown>
  children: (record: Shown) => ReactNode
}

/**
 * A null record means nobody is signed in, and a successful sign-in calls `beginAgain`, which has
 * the record read anew. An undefined one means either a failure, shown with a way back, or that
 * the answer is still awaited. `user_id` is required of each record because `Look` dresses the
 * page by it; until the record is known it gets undefined.
 */
export function VisitPage<Shown extends { user_id: number }>(props: VisitPageProps<Shown>) {
  const { Look, title, checking, children } = props
  const { record, error, beginAgain } = props.visit
  return (
    <Look userId={record?.user_id}>
      {record === null ? (
        <SignIn connectorSignIn onLoginSuccess={beginAgain} />
      ) : (
        <main className="flex min-h-dvh p-4">
          <div className="ui-card m-auto grid w-full max-w-130 grid-cols-1 gap-4 p-5 [overflow-wrap:anywhere]">
            <h1 className="text-xl font-semibold">{title}</h1>
            <Message isFault>{error}</Message>
            {record ? children(record) : error ? <ReturnLink /> : <p className="text-muted">{checking}</p>}
          </div>
        </main>
      )}
    </Look>
  )
}

export const ReturnLink = () => (
  <a className="justify-self-start underline" href={import.meta.env.BASE_URL}>
    Return to {APP_TITLE}
  </a>
)
