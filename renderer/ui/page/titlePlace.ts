import { createContext } from 'react';

/** Where the title of a part stands, above the tabs of its page; null until that place is there. */
export const TitlePlace = createContext<HTMLElement | null | undefined>(undefined);
