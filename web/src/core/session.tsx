import { createContext, useContext } from "react";
import type { AppInfo, CompanyCreated, Right, SessionInfo } from "../base/api";

export interface Session {
  session: SessionInfo;
  /** Takes over the session that a command answered. */
  setSession(session: SessionInfo): void;
  /** Whether the user holds a right. It only hides what he can't do: the command checks again. */
  can(right: Right): boolean;
  info: AppInfo;
  /** Reads the session and the businesses again, after a change of users, rights, the lock or the business's name. */
  refresh(): Promise<void>;
  /** Opens another business in this window. */
  open(uid: string): Promise<void>;
  /** Shows the recovery key of a new business, then opens it. */
  created(company: CompanyCreated): void;
}

const SessionContext = createContext<Session | null>(null);
export const SessionProvider = SessionContext;

export function useSession() {
  const session = useContext(SessionContext);
  if (!session) throw new Error("SessionProvider ausente");
  return session;
}
