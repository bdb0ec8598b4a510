import { createRoot } from 'react-dom/client'

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')

createRoot(root).render(<main className="grid h-dvh place-items-center text-xl font-semibold">Tavro</main>)
