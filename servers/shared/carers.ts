import { isDoctorAmong } from '#core/kit/roles';
import { type AccountRow, accountsOf, roleName } from '../kit/accounts';
import type { Call } from '../kit/routes';

const CARERS = /nurse|midwife|doctor|physician|medical officer/;

/** Those who treat patients: no right of a screen says who they are. */
export const isCarer = ({ roles }: Pick<AccountRow, 'roles'>): boolean =>
  roles.some(role => CARERS.test(roleName(role)));

/** The same of whoever hears of a patient: some only stand in. */
export function treats(call: Call, userId: string): boolean {
  const account = accountsOf(call.world).get(userId);
  return account !== undefined && isCarer(account);
}

export const isDoctor = ({ roles }: Pick<AccountRow, 'roles'>): boolean => isDoctorAmong(roles);

/** Results on HIV and other sexually transmitted infections are for the laboratory and for those who treat the patient. */
export const readsSexualHealth = ({ user, session }: Call): boolean =>
  session?.server === 'lis' || isCarer(user) || user.roles.some(role => /^lab|patholog/.test(roleName(role)));
