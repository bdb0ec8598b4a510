import { APP_SLOT } from '../foundation/slot'

document.title = `Tavro ${APP_SLOT}`
