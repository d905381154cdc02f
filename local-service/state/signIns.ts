import { randomUUID } from 'node:crypto';
import { HttpError } from '../errors';
import type { DeviceDescription, SignedIn } from './accounts';

interface QrSignIn {
  status: 'pending' | 'scanned' | 'confirmed' | 'expired';
  device: DeviceDescription;
  signedIn?: SignedIn;
}

interface ComputerSignIn {
  id: string;
  expired: boolean;
  approved: boolean;
  tokens: Set<string>;
}

/** Sign-ins on one device that a person has to approve on another. */
export class SignIns {
  private readonly qrSignIns = new Map<string, QrSignIn>();
  private readonly computers = new Map<string, ComputerSignIn>();

  createQr(device: DeviceDescription): string {
    const qrId = randomUUID();
    this.qrSignIns.set(qrId, { status: 'pending', device });
    return qrId;
  }

  qr(qrId: string): QrSignIn {
    const signIn = this.qrSignIns.get(qrId);
    if (!signIn) throw new HttpError(404, 'qr_not_found');
    return signIn;
  }

  /** Adds a computer that waits for approval on the page "/authorize/<id>". */
  addComputer(id: string, expired = false): void {
    this.computers.set(id, { id, expired, approved: false, tokens: new Set() });
  }

  computer(id: string): ComputerSignIn {
    const computer = this.computers.get(id);
    if (!computer) throw new HttpError(404, 'login_intent_not_found');
    return computer;
  }

  /** The computer that shows this pairing code. */
  computerOf(token: string): ComputerSignIn | undefined {
    return [...this.computers.values()].find(({ tokens }) => tokens.has(token));
  }
}
