/*
 * Lets Vite's dev server serve files from two folders above its root.
 */
import { defineConfig } from 'vite';

export default defineConfig({ server: { fs: { allow: ['../..'] } } });
