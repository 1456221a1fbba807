/** An account as the window sees it: never its salt or hash. */
export interface Account {
  id: string;
  email: string;
  name: string;
}

export interface Credentials {
  email?: string;
  password?: string;
  name?: string;
}

export interface AccountProfile {
  avatar: string | null;
  name: string;
  email: string;
}

/** The shell's settings; fields written by other versions are kept as found. */
export interface ShellSettings {
  lastEmail?: string;
  eulaAccepted?: boolean;
  eulaAt?: number;
  [field: string]: unknown;
}
