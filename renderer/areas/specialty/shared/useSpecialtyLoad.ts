import { type LoadedState, useLoaded } from '#ui/data/useLoaded';

/**
 * Loads what a clinic's panel or board shows: anew when `choice` changes, and whenever something is saved in a department.
 * `const board = useSpecialtyLoad(signal => departmentWorkspaceService.entBoard(departmentId, signal), [departmentId])`
 */
export const useSpecialtyLoad = <T>(
  load: (signal: AbortSignal) => Promise<T>,
  choice: readonly unknown[],
): LoadedState<T> => useLoaded({ choice, load, changes: ['enrolments'] });
