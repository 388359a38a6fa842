/** The window's size, place and theme, kept between starts. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Bounds, Size } from './window-host.ts';

/** Empty at the first start. */
export interface WindowState extends Partial<Bounds> {
  readonly maximized?: boolean;
  readonly dark?: boolean;
}

export interface WindowStateFile {
  read(): WindowState;
  /** Changes that follow each other closely are written once. */
  save(patch: WindowState): void;
  /** Writes at once what still waits: the process ends. */
  flush(): void;
}

type WorkArea = (bounds: Bounds) => Bounds;

const writeDelay = 250;
export const defaultSize: Size = { width: 1440, height: 960 };

/** Always that of a first start. */
export const unsavedWindowState: WindowStateFile = { read: () => ({}), save: () => {}, flush: () => {} };

export async function openWindowState(file: string, workArea: WorkArea): Promise<WindowStateFile> {
  let state = await loadWindowState(file, workArea);
  let pending: NodeJS.Timeout | undefined;
  const flush = () => {
    if (!pending) return;
    clearTimeout(pending);
    pending = undefined;
    try {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, JSON.stringify(state, null, 2));
    } catch {
      // The window then opens as it did this time.
    }
  };
  return {
    read: () => state,
    save(patch) {
      state = { ...state, ...patch };
      clearTimeout(pending);
      pending = setTimeout(flush, writeDelay);
    },
    flush,
  };
}

export async function loadWindowState(file: string, workArea: WorkArea): Promise<WindowState> {
  const saved = await readRecord(file);
  if (!saved) return {};
  const size = {
    width: clamp(finiteNumber(saved.width) ?? defaultSize.width, 900, 3840),
    height: clamp(finiteNumber(saved.height) ?? defaultSize.height, 650, 2160),
  };
  return { ...size, ...visiblePosition(saved, size, workArea), maximized: Boolean(saved.maximized), dark: Boolean(saved.dark) };
}

async function readRecord(file: string): Promise<Record<string, unknown> | undefined> {
  try {
    const value: unknown = JSON.parse(await readFile(file, 'utf8'));
    return typeof value === 'object' && value !== null ? { ...value } : undefined;
  } catch {
    return undefined;
  }
}

/** A window that was left on a display that is gone, or nearly outside, is placed anew. */
function visiblePosition(saved: Record<string, unknown>, size: Size, workArea: WorkArea) {
  const x = finiteNumber(saved.x);
  const y = finiteNumber(saved.y);
  if (x === undefined || y === undefined) return {};
  const area = workArea({ x: Math.round(x), y: Math.round(y), ...size });
  const visible = x >= area.x - size.width + 120 && x <= area.x + area.width - 120 && y >= area.y - 40 && y <= area.y + area.height - 80;
  return visible ? { x: Math.round(x), y: Math.round(y) } : {};
}

const finiteNumber = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined);
const clamp = (value: number, lowest: number, highest: number) => Math.min(Math.max(value, lowest), highest);
