import { getDocsUrl, publicAddress } from '@/service/http/serverAddress';

export const setupAddresses = {
  /** The document that the AI on a computer is asked to read. */
  get VANTOREL_AGENT_INSTALL_DOC_URL() {
    return publicAddress('/install.md');
  },
  get VANTOREL_SKILL_URL() {
    return publicAddress('/skill.md');
  },
  get VANTOREL_MANUAL_INSTALL_URL() {
    return `${getDocsUrl()}#manual-install`;
  },
};

export const VANTOREL_CLI_INSTALL_COMMAND = 'npm install -g vantorel@latest\nvantorel';
