import settings from '../../contract/service-settings.json';

const { international, mainland } = settings.runninghub.domains;

/** The two web hosts, for users abroad and in China. */
export const RUNNINGHUB_HOSTS = { international: webHost(international), mainland: webHost(mainland) };

/** Also who copies an address of the API, or one with a path, gets to the web host: only that one takes jobs. */
export function normalizeRunningHubBaseURL(address: string): string {
  if (!URL.canParse(address)) return address;
  const { hostname, origin } = new URL(address);
  const domain = [international, mainland].find((name) => hostname === name || hostname === `api.${name}`);
  return domain ? webHost(domain) : origin;
}

function webHost(domain: string): string {
  return `https://www.${domain}`;
}
