/** What a facility's formulary says of a medicine. */
export interface FormularyStanding {
  /** "formulary", "restricted", "non_formulary"; null where the facility has no formulary. */
  formularyStatus: string | null;
  restrictionRule: string | null;
  requiresApprovalFrom: string | null;
  formularyMedicineId: string | null;
}

export interface FormularyContext {
  pharmacyLinked: boolean;
  pharmacyName: string | null;
}

/** What stands between a prescription and the patient: an approval, or a word of warning. */
export interface FormularyGate {
  kind: 'approval' | 'warning';
  reason?: 'restricted' | 'non_formulary';
  rule?: string | null;
  approver?: string;
  /** Nobody could approve it. */
  noPharmacy?: true;
}

export function getFormularyGate(
  standing: Partial<FormularyStanding> | null | undefined,
  needsApproval: boolean,
  { pharmacyLinked }: Pick<FormularyContext, 'pharmacyLinked'> = { pharmacyLinked: true },
): FormularyGate | null {
  const status = standing?.formularyStatus;
  const isRestricted = status === 'restricted';
  if (!standing || !(isRestricted || (status === 'non_formulary' && needsApproval))) return null;
  const rule = standing.restrictionRule ?? null;
  const reason = isRestricted ? 'restricted' : 'non_formulary';
  if (!pharmacyLinked) return { kind: 'warning', reason, rule, noPharmacy: true };
  if (!isRestricted) return { kind: 'approval', reason, rule: null, approver: 'Pharmacy' };
  const approver = standing.requiresApprovalFrom;
  return approver ? { kind: 'approval', reason, rule, approver } : { kind: 'warning', rule };
}
