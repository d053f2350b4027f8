/** Who is invited to the surveillance server and has no account yet. */
export const INVITATIONS = 'surveillance-invitations';

export interface Invitation {
  email: string;
  token: string;
  fullName?: string;
  role?: string;
  department?: string;
  countries?: string[];
  geoLevel?: string;
  geoCodes?: string[];
  sentAt?: string;
  /** The letter's code, and what proves that it was entered. */
  code?: string;
  codeEndsAt?: number;
  tries?: number;
  setupToken?: string;
}
