import { createContext } from 'react'
import type { IconStyle } from './iconStyles'

/** The style of every page icon below; a page gives that of its person. */
export const PageIconStyleContext = createContext<IconStyle>('theme')
