/*
 * Gives the plugin, written in JavaScript, a type for TypeScript.
 */
import type { Plugin } from 'vite'

export function threadCode(): Plugin
