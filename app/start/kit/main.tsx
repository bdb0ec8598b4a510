/*
 * Mounts the kit page into the element with id root.
 */
import '../../ui/ui.css'
import { createRoot } from 'react-dom/client'
import { KitPage } from './KitPage'

createRoot(document.getElementById('root') as HTMLElement).render(<KitPage />)
