/*
 * Gives Vitest tests a store in a temporary folder, and a way to spoil chosen pages of its file.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { databaseFile } from './shop-file.ts';
import { closeStore, openStore, type Store } from './store.ts';

export function testFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'till-store-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

export function testStore(folder = testFolder()): Store {
  const db = openStore(databaseFile(folder, ''));
  // Vitest runs these hooks in reverse order, so the store is closed before its folder is deleted.
  onTestFinished(() => {
    if (db.sql.isOpen) closeStore(db);
  });
  return db;
}

const PAGE_BYTES = 4096;

/** Overwrites every page that contains this text, and returns the number of these pages. */
export function damagePagesWith(file: string, text: string): number {
  const bytes = readFileSync(file);
  let damaged = 0;
  for (let at = bytes.indexOf(text); at >= 0; at = bytes.indexOf(text, at)) {
    // A match at byte 5000 overwrites bytes 4096 to 8191, and the search goes on at 8192.
    const page = Math.floor(at / PAGE_BYTES) * PAGE_BYTES;
    bytes.fill(0xa5, page, page + PAGE_BYTES);
    at = page + PAGE_BYTES;
    damaged++;
  }
  writeFileSync(file, bytes);
  return damaged;
}
