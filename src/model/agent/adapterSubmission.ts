// The app itself submits no adapters, and calls nothing in this file.

export const ADAPTER_SUBMISSION_FILENAME = 'adapter.mjs';
export const ADAPTER_SUBMISSION_CONTENT_TYPE = 'text/javascript; charset=utf-8';
export const ADAPTER_SUBMISSION_MAX_BYTES = 262_144;

type AdapterSubmissionIssue =
  | 'binary_content'
  | 'credential_material'
  | 'environment_value'
  | 'absolute_path'
  | 'private_content';

export interface AdapterSubmissionScan {
  ok: boolean;
  /** Length in UTF-8; the caller compares it with `ADAPTER_SUBMISSION_MAX_BYTES`. */
  byteSize: number;
  issues: AdapterSubmissionIssue[];
}

const ISSUE_PATTERNS: [AdapterSubmissionIssue, RegExp[]][] = [
  ['binary_content', [/[\0-\x08\x0b\x0c\x0e-\x1f]/]],
  [
    'credential_material',
    [
      /-----BEGIN (?:RSA |EC |OPENSSH )?PRIVATE KEY-----/,
      /\b(?:sk|rk|pk)-(?:live|test|proj)-[\w-]{12}/,
      /\b(?:gh[pousr]|github_pat)_[A-Za-z0-9]{20}/,
      /\b(?:AKIA|ASIA)[A-Z0-9]{16}/,
      /\bBearer\s+[\w.~+/=-]{12}/i,
      /(?:api[_-]?key|(?:access|refresh)[_-]?token|client[_-]?secret|password)["'`]?\s*[:=]\s*(["'`])(?:(?!\1)[^\n]){8,}\1/i,
    ],
  ],
  [
    'environment_value',
    [
      /\bprocess\.env(?:\.[\w$]+|\[\s*(["'`])[^"'`]+\1\s*\])\s*(?:\?\?|\|\||&&)?=\s*["'`]/,
      /\benv(?:ironment)?["'`]?\s*[:=]\s*\{[^}]*\b[A-Z][A-Z0-9_]{2,}["'`]?\s*:\s*(["'`])(?:(?!\1)[^\n]){4,}\1/,
    ],
  ],
  [
    'absolute_path',
    // A network path begins with two backslashes. Source code writes each of them twice, except in raw
    // template texts.
    [/["'`](?:\/[^\s/"'`]|[A-Za-z]:[\\/]|\\{2,4}[\w.-]{2,}\\)/],
  ],
  [
    'private_content',
    [
      /[\w.%+-]@[a-z0-9-]+(?:\.[a-z0-9-]+)*\.[a-z]{2,}\b/i,
      /\b(?:10(?:\.\d{1,3}){3}|192\.168(?:\.\d{1,3}){2}|172\.(?:1[6-9]|2\d|3[01])(?:\.\d{1,3}){2})\b/,
      /[a-z0-9-]\.(?:internal|corp|lan)\b(?![-\w]|\.\w)/i,
      /仅限内部|公司机密|客户机密|confidential|proprietary business logic/i,
    ],
  ],
];

/** Looks for secrets, private data and paths, which must not be submitted with a custom agent adapter. */
export function scanAdapterSubmissionSource(source: string): AdapterSubmissionScan {
  const issues = ISSUE_PATTERNS.filter(([, patterns]) =>
    patterns.some((pattern) => pattern.test(source)),
  ).map(([issue]) => issue);
  return {
    ok: issues.length === 0,
    byteSize: new TextEncoder().encode(source).length,
    issues,
  };
}
