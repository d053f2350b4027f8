import { counted } from '#core/display/counts';
import { askPerson } from '#ui/dialogs/usePrompt';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';

interface Leaving {
  departmentId: string;
  departmentName: string;
  userId: string;
  name: string;
}

/** How many patients would be left without a case officer, in words; nobody is reminded of them any more. */
export async function leftBehind({ departmentId, userId, name }: Leaving): Promise<string> {
  const query = { officerId: userId, status: 'active', limit: 1 };
  const found = await departmentWorkspaceService.listEnrolments(departmentId, query).catch(() => undefined);
  if (!found) return `It could not be checked whether ${name} is the case officer of patients here.`;
  const count = found.total ?? found.rows.length;
  if (count === 0) return '';
  return `${name} stays the case officer of ${counted(count, 'patient')}: give them to a colleague first, or nobody is reminded of them.`;
}

/** Asks before somebody loses a department, and says whose patients would be forgotten. */
export async function isRemovalMeant(leaving: Leaving): Promise<boolean> {
  const { name, departmentName } = leaving;
  const warning = await leftBehind(leaving);
  return askPerson({
    title: 'Remove member',
    message: `Remove ${name} from ${departmentName}? They will lose access to this department's workspace. ${warning}`,
    confirmLabel: 'Remove',
    cancelLabel: 'Keep member',
    danger: true,
  });
}
