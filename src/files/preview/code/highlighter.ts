import hljs from 'highlight.js/lib/core';
import bash from 'highlight.js/lib/languages/bash';
import c from 'highlight.js/lib/languages/c';
import cpp from 'highlight.js/lib/languages/cpp';
import csharp from 'highlight.js/lib/languages/csharp';
import css from 'highlight.js/lib/languages/css';
import dart from 'highlight.js/lib/languages/dart';
import dockerfile from 'highlight.js/lib/languages/dockerfile';
import go from 'highlight.js/lib/languages/go';
import graphql from 'highlight.js/lib/languages/graphql';
import ini from 'highlight.js/lib/languages/ini';
import java from 'highlight.js/lib/languages/java';
import javascript from 'highlight.js/lib/languages/javascript';
import json from 'highlight.js/lib/languages/json';
import kotlin from 'highlight.js/lib/languages/kotlin';
import less from 'highlight.js/lib/languages/less';
import lua from 'highlight.js/lib/languages/lua';
import makefile from 'highlight.js/lib/languages/makefile';
import perl from 'highlight.js/lib/languages/perl';
import php from 'highlight.js/lib/languages/php';
import plaintext from 'highlight.js/lib/languages/plaintext';
import python from 'highlight.js/lib/languages/python';
import r from 'highlight.js/lib/languages/r';
import ruby from 'highlight.js/lib/languages/ruby';
import rust from 'highlight.js/lib/languages/rust';
import scss from 'highlight.js/lib/languages/scss';
import sql from 'highlight.js/lib/languages/sql';
import swift from 'highlight.js/lib/languages/swift';
import typescript from 'highlight.js/lib/languages/typescript';
import xml from 'highlight.js/lib/languages/xml';
import yaml from 'highlight.js/lib/languages/yaml';
import { escapeHtml } from '@/model/text/escapeHtml';
import { solidity } from './solidity';

const GRAMMARS = {
  bash,
  c,
  cpp,
  csharp,
  css,
  dart,
  dockerfile,
  go,
  graphql,
  ini,
  java,
  javascript,
  json,
  kotlin,
  less,
  lua,
  makefile,
  perl,
  php,
  plaintext,
  python,
  r,
  ruby,
  rust,
  scss,
  solidity,
  sql,
  swift,
  typescript,
  xml,
  yaml,
};

/** Longer lines are not highlighted: several grammars would need far too much time for them. */
const LONGEST_HIGHLIGHTED = 1000;

export interface CodePreviewLine {
  /** Counted from 1. */
  number: number;
  text: string;
  html: string;
}

function ensureGrammars(): void {
  if (hljs.getLanguage('solidity')) return;
  for (const [name, grammar] of Object.entries(GRAMMARS)) hljs.registerLanguage(name, grammar);
}

/** Escaped HTML with a span around each token. An unknown language counts as plain text. */
export function highlightPreviewCode(text: string, language: string): string {
  ensureGrammars();
  const known = hljs.getLanguage(language) ? language : 'plaintext';
  return hljs.highlight(text, { language: known, ignoreIllegals: true }).value;
}

/** Each line is highlighted by itself, so that any part of a file can be drawn without the rest. */
export const buildCodePreviewLines = (content: string, language: string): CodePreviewLine[] =>
  content.split('\n').map((text, index) => ({
    number: index + 1,
    text,
    html:
      text.length > LONGEST_HIGHLIGHTED
        ? escapeHtml(text)
        : highlightPreviewCode(text || ' ', language),
  }));
