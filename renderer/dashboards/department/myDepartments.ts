import { createContext, useContext } from 'react';
import type { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import type { LoadedState } from '#ui/data/useLoaded';

type Mine = Awaited<ReturnType<typeof departmentWorkspaceService.myDepartments>>;

/** Where the person works, read once for the sidebar and all views. */
export const MyDepartments = createContext<LoadedState<Mine> | null>(null);

export function useMyDepartments(): LoadedState<Mine> {
  const mine = useContext(MyDepartments);
  if (!mine) throw new Error('Only views of the departments’ dashboard know them.');
  return mine;
}
