import { createRoot } from 'react-dom/client'
import { ConsentPage } from '../channels/aiApps/ConsentPage'
import { PhotoPage } from '../channels/aiApps/PhotoPage'
import type { Look } from '../channels/aiApps/VisitPage'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { AppearancePage } from '../workspace/appearance/AppearancePage'
import { useAppearance } from '../workspace/appearance/useAppearance'

// The two pages to which an AI application sends a person. They sign in and ask the server, and load no till.

const PersonsLook: Look = ({ userId, children }) => (
  <AppearancePage appearance={useAppearance(userId)}>{children}</AppearancePage>
)

// The address holds a secret.
document.head.append(
  Object.assign(document.createElement('meta'), { name: 'referrer', content: 'no-referrer' }),
)

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')
const query = new URLSearchParams(location.search)
const requestId = query.get('mcp_approval')
createRoot(root).render(
  <ErrorBoundary>
    {requestId === null ? (
      <PhotoPage token={query.get('mcp_product_image') ?? ''} Look={PersonsLook} />
    ) : (
      <ConsentPage requestId={requestId} Look={PersonsLook} />
    )}
  </ErrorBoundary>,
)
