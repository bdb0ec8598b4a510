/*
 * Holds the SVG path data of each channel's icon; the `Record` type makes adding a channel without
 * an icon a type error.
 */
import type { Channel } from '../../../common/social/answers'

export const CHANNEL_ICONS: Record<Channel, string> = {
  whatsapp:
    'M3.5 20.5l1.3-4.1a8.5 8.5 0 1 1 2.9 2.8zM9 8.5c0 3.5 3 6.5 6.5 6.5l.5-1.5-2-1-1 .8a5 5 0 0 1-2.3-2.3l.8-1-1-2z',
  facebook: 'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM12 20.5V11c0-1.8 1-2.8 3-2.6M9.5 13h5',
  instagram:
    'M8 4h8a4 4 0 0 1 4 4v8a4 4 0 0 1-4 4H8a4 4 0 0 1-4-4V8a4 4 0 0 1 4-4zM12 15.5a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7zM16.7 7.3h.01',
}
