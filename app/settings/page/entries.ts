/*
 * Defines what the settings page offers, as plain data in display order. Each entry carries one of
 * three properties, `Section`, `Panel` or `open`, and the page tells the kinds apart by which one
 * is present. Sections are imported directly and arrive with the page, while panels are fetched by
 * a dynamic import and show their loading text meanwhile. Visibility depends on the person's
 * rights or the device, through an optional test on the entry.
 */
import type { ComponentType } from 'react'
import {
  openNativeAppSettings,
  type SurfaceAppearance,
  supportsNativeAppSettings,
} from '../../foundation/shells/nativeDevice'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import type { PageIconName } from '../../ui/page/icons/glyphs'
import { lazily } from '../../ui/page/lazily'
import type { PageFrame } from '../../ui/page/usePage'
import { BackupSection } from '../backup/BackupSection'
import { NotificationsSection } from '../notifications/NotificationsSection'
import { offersNotifications } from '../notifications/offersNotifications'
import type { Rights } from '../tabs'
import { AiSection } from './AiSection'
import { MoreSection } from './MoreSection'
import { PosPageSection } from './PosPageSection'
import { ReportsSection, StartupPageSection } from './preferenceSections'

/**
 * The id serves as React key, as the mark of the unfolded section and as the page parameter of an
 * open panel, so it must be unique in the list. Renaming a panel's id also breaks history entries
 * that hold the old one.
 */
interface Entry {
  id: string
  title: string
  icon: PageIconName
  isShown?: (rights: Rights) => boolean
}

/** Folds open in its place. It runs as long as the page, folded or not. */
interface SectionEntry extends Entry {
  Section: ComponentType
}

/** Takes the place of the list, and has a history entry of its own. */
export interface PanelEntry extends Entry {
  /**
   * Takes no props, so a panel has to find its data by itself.
   */
  Panel: ComponentType
  loadingText: string
}

interface LinkEntry extends Entry {
  /**
   * The page hands in what a link may need: navigation and the current appearance. An entry picks
   * what it uses; 'online' takes just `openPage`, the app settings just `appearance`.
   */
  open: (host: { openPage: PageFrame['openPage']; appearance: SurfaceAppearance }) => void
}

/**
 * A click handler does not wait for this promise, so a failure is caught here and told in a
 * dialog. Otherwise it would end as an unhandled rejection.
 */
function openAppSettings({ appearance }: { appearance: SurfaceAppearance }) {
  openNativeAppSettings(appearance).catch(() =>
    confirmDialog({ title: 'App Settings', text: 'Could not open App Settings.', cancel: null }),
  )
}

/** The settings page from top to bottom. A new section, panel or link is an entry here. */
export const ENTRIES: readonly (SectionEntry | PanelEntry | LinkEntry)[] = [
  { id: 'general', title: 'General Settings', icon: 'settings', Section: StartupPageSection },
  {
    id: 'app',
    title: 'App Settings',
    icon: 'settings',
    isShown: supportsNativeAppSettings,
    open: openAppSettings,
  },
  {
    id: 'printers',
    title: 'Printer settings',
    icon: 'printerSettings',
    loadingText: 'Loading printers',
    Panel: lazily(() => import('../../printing/printers/screen/PrinterSettings'), 'PrinterSettings'),
  },
  {
    id: 'smsGateway',
    title: 'SMS Gateway',
    icon: 'settings',
    loadingText: 'Loading SMS Gateway',
    Panel: lazily(() => import('../../channels/messages/settings/SmsGatewaySettings'), 'SmsGatewaySettings'),
  },
  { id: 'online', title: 'Online sessions', icon: 'profile', open: host => host.openPage('onlinePresence') },
  { id: 'posPage', title: 'POS Page Settings', icon: 'pos', Section: PosPageSection },
  { id: 'reports', title: 'Reports', icon: 'reports', Section: ReportsSection },
  { id: 'ai', title: 'AI Settings', icon: 'settings', Section: AiSection },
  {
    id: 'notifications',
    title: 'Notification types',
    icon: 'settings',
    isShown: offersNotifications,
    Section: NotificationsSection,
  },
  { id: 'backup', title: 'Local backup & restore', icon: 'offline_db', Section: BackupSection },
  { id: 'more', title: 'More settings', icon: 'settings', Section: MoreSection },
]
