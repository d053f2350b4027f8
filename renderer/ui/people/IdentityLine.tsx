import { wholeNumbers } from '../page/wholeNumbers';
import { type IdentifiedPatient, identityFacts } from './patientIdentity';

interface IdentityLineProps {
  of: IdentifiedPatient;
  before?: string;
  after?: string;
}

/** Who somebody is, beside their name: "12 May 1980 (44 y) · Female · VEL-100226", the number never in two lines. */
export const IdentityLine = ({ of, before, after }: IdentityLineProps) =>
  wholeNumbers([before, ...identityFacts(of), after].filter(Boolean).join(' · '));
