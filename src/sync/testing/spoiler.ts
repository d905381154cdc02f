import { isRecord } from '@/model/value/isRecord';
import type { Passage } from '@/sync/testing/phoneWire';

export type Path = string[];

/** A wrong value and the place where it is put. `undefined` removes the value at this path. */
export interface Spoil {
  path: Path;
  value: unknown;
}

/** Chooses the wrong value for a kind of answer or frame. Called once, with the paths to all values in it. */
export type ChooseSpoil = (kind: string, paths: Path[]) => Spoil | undefined;

export const SPOILED_VALUES = [null, 0, 7, -1.5, '', 'x', [], [null], {}, { id: 1 }, undefined];

type Json = Record<string, unknown>;

const isNested = (value: unknown): value is Json => typeof value === 'object' && value !== null;

const pathsIn = (value: unknown): Path[] =>
  Object.entries(isNested(value) ? value : {}).flatMap(([key, member]) => [
    [key],
    ...pathsIn(member).map((path) => [key, ...path]),
  ]);

const at = (root: unknown, path: Path): unknown =>
  path.reduce((value, key) => (isNested(value) ? value[key] : undefined), root);

const UUID = /[\da-f-]{36}/;
const NAMES = /^(id|sessionId|machineId|roomId)$/;

/** The id of the record. If it has none, all ids that it contains. */
function subjectsOf(value: unknown): unknown[] {
  if (isRecord(value) && value.id && value.type !== 'res') return [value.id];
  return pathsIn(value)
    .filter((path) => NAMES.test(path.at(-1) ?? ''))
    .map((path) => at(value, path));
}

/** Puts one wrong value into each kind of answer and frame, always the same value at the same place. */
export class Spoiler {
  /** The ids of the records with wrong values, and the kinds of answers that were wrong as a whole. */
  readonly victims = new Set<unknown>();
  /**
   * The victims whose wrong value looks valid, so that the app can't notice it: another id, another revision,
   * or a list in which the record is missing.
   */
  readonly misled = new Set<unknown>();
  readonly spoils = new Map<string, Spoil | undefined>();

  constructor(private readonly choose: ChooseSpoil) {}

  readonly rewrite = ({ name }: Passage, text: string): string => {
    const root = { message: JSON.parse(text) };
    const { message } = root;
    // All answers of machines are named "res". The last field of the answer tells them apart.
    const answered = name === 'res' ? Object.keys(message.frame?.payload ?? {}).at(-1) : '';
    const kind = `${name.replace(UUID, '')} ${answered}`.trim();
    if (!this.spoils.has(kind)) this.spoils.set(kind, this.choose(kind, [[], ...pathsIn(message)]));
    const spoil = this.spoils.get(kind);
    if (!spoil) return text;

    const path = ['message', ...spoil.path];
    const [parent, key = ''] = [at(root, path.slice(0, -1)), path.at(-1)];
    if (!isNested(parent) || !(key in parent)) return text;
    const firstItem = path.findIndex((step) => /^\d+$/.test(step));
    const item = at(root, path.slice(0, firstItem + 1));
    const isListed = kind.startsWith('GET') && firstItem >= 0;
    const isUnlisted = Array.isArray(parent) && spoil.value === undefined;
    if (!isListed) this.victims.add(kind);
    for (const id of subjectsOf(isListed ? item : message)) {
      this.victims.add(id);
      if (isUnlisted || isPlausible(key, parent[key], spoil.value)) this.misled.add(id);
    }
    if (isUnlisted) parent.splice(Number(key), 1);
    else parent[key] = spoil.value;
    return JSON.stringify(root.message) ?? '';
  };
}

/** Whether the wrong value looks valid, so that the app can't notice it. */
function isPlausible(key: string, truth: unknown, value: unknown): boolean {
  if (Array.isArray(truth)) return Array.isArray(value) && value.length === 0;
  if (typeof truth === 'number') return key !== 'sequence' && (value === 0 || value === 7);
  return typeof truth === 'string' && /(^id|Id|workDir)$/.test(key) && value === 'x';
}
