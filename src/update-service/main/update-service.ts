import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { app } from 'electron';
import type { UpdateManifest, UpdateSnapshot } from '../../contract/updates';
import { fileFailureText } from '../../desktop/main/disk-troubles';
import { send } from '../../desktop/main/seam';
import { readConfiguration } from '../../shell/main/configuration';
import { endForGood } from '../../shell/main/quitting';
import { mainWindow } from '../../shell/main/window';
import { bringInstaller } from './installing/bring-installer';
import { installerPath, isInstallerSound, isInstallerThere, removeInstallers } from './installing/installer-files';
import { launchInstallerOutsideJob } from './installing/launch-installer';
import { fetchManifest } from './releases/fetch-manifest';
import { updateConfig } from './releases/update-config';
import { channelAccepts, compareVersions } from './releases/versions';
import { getAnonymousCid, logUpdate, readStateFile, tellFailure, writeStateFile } from './update-records';

/** The page is told that the application ends before it does. */
const LAST_WORDS = 600;

type State = Omit<UpdateSnapshot, 'currentVersion' | 'channel' | 'packaged'>;

/** A check under way. Whoever wants another one meanwhile waits for this one. */
interface Check {
  /** The user waits for it, and hears how it ends. */
  isManual: boolean;
  ended: Promise<void>;
}

/** Finds new versions, brings their installers, and hands over to them. */
export class UpdateService {
  #state: State = {
    phase: 'idle',
    error: '',
    manualError: false,
    release: null,
    progress: { received: 0, total: 0, percent: 0 },
    lastCheck: 0,
    lastInstallError: '',
    failedInstallVersion: '',
    downloadedVersion: '',
    skippedVersion: '',
  };
  #config = updateConfig(null);
  #check?: Check;
  #download?: { leaving: AbortController; ended: Promise<void> };
  #timers: NodeJS.Timeout[] = [];

  snapshot(): UpdateSnapshot {
    const { channel } = this.#config;
    return { ...this.#state, currentVersion: app.getVersion(), channel, packaged: app.isPackaged };
  }

  /** Finds out how the last installation went, and looks for new versions from now on. */
  async start(): Promise<void> {
    this.#config = updateConfig(await readConfiguration(), process.env.VD_UPDATE_MANIFEST_URL);
    await this.#reconcileInstallResult();
    const { skippedVersion, downloadedVersion, lastInstallError, failedInstallVersion } = await readStateFile();
    Object.assign(this.#state, { skippedVersion, downloadedVersion, lastInstallError, failedInstallVersion });
    const isToCome = compareVersions(downloadedVersion, app.getVersion()) > 0;
    // The one that has just installed this version may still be running.
    await removeInstallers(isToCome ? downloadedVersion : undefined).catch(tellFailure);
    const { enabled, manifestUrls, checkDelayMs, checkIntervalMs } = this.#config;
    if (!enabled || manifestUrls.length === 0 || !takesPart()) return;
    const check = () => void this.check();
    this.#timers = [setTimeout(check, checkDelayMs), setInterval(check, checkIntervalMs)];
    for (const timer of this.#timers) timer.unref();
  }

  async stop(): Promise<void> {
    for (const timer of this.#timers) clearTimeout(timer);
    await this.cancelDownload();
  }

  /** Asks for the latest version. Never fails: the answer says what was wrong. */
  async check({ manual = false } = {}): Promise<UpdateSnapshot> {
    const { phase } = this.#state;
    if (phase === 'downloading' || phase === 'installing') return this.snapshot();
    if (!takesPart()) {
      const error = '开发版不参与自动更新，请运行安装版后再检查';
      this.#change({ phase: 'idle', release: null, error, manualError: manual });
      return this.snapshot();
    }
    this.#check ??= this.#beginCheck();
    if (manual) {
      this.#check.isManual = true;
      this.#change({ phase: 'checking', error: '', manualError: false });
    }
    await this.#check.ended;
    return this.snapshot();
  }

  /** Brings the installer of the version on offer. Answers when that has ended, in whatever way. */
  async download(): Promise<UpdateSnapshot> {
    const { phase, release } = this.#state;
    if (!release) throw new Error('没有待下载的更新');
    if (phase === 'downloading' || phase === 'installing') return this.snapshot();
    const leaving = new AbortController();
    this.#download = { leaving, ended: this.#bring(release, leaving.signal) };
    await this.#download.ended;
    return this.snapshot();
  }

  async cancelDownload(): Promise<UpdateSnapshot> {
    this.#download?.leaving.abort(new Error('下载已取消'));
    await this.#download?.ended;
    return this.snapshot();
  }

  /** Does not offer this version again. */
  async skip(): Promise<UpdateSnapshot> {
    await this.cancelDownload();
    const { release } = this.#state;
    if (release) {
      await writeStateFile({ skippedVersion: release.version });
      this.#state.skippedVersion = release.version;
    }
    this.#change({ phase: 'idle', release: null });
    return this.snapshot();
  }

  /**
   * Starts the installer, which waits for the application to end, and ends it soon after the answer. Whoever asks has
   * asked the user before.
   */
  async install(): Promise<UpdateSnapshot> {
    await this.#check?.ended;
    const { phase, release } = this.#state;
    if (phase !== 'ready' || !release) throw new Error('安装包尚未就绪');
    if (!app.isPackaged) {
      const error = '无法自动安装（开发版不支持自动更新），请手动下载安装';
      this.#change({ phase: 'error', error, manualError: true });
      return this.snapshot();
    }
    this.#change({ phase: 'installing', error: '' });
    try {
      await this.#handOver(release);
    } catch (failure) {
      await this.#failInstallLaunch(fileFailureText(failure));
    }
    return this.snapshot();
  }

  /** The window hears of each change, and nobody while there is none. */
  #change(changed: Partial<State>): void {
    Object.assign(this.#state, changed);
    const window = mainWindow();
    if (window && !window.isDestroyed()) send(window.webContents, 'update:changed', this.snapshot());
  }

  #beginCheck(): Check {
    const { phase, error, manualError } = this.#state;
    Object.assign(this.#state, { phase: 'checking', error: '', manualError: false });
    const check: Check = { isManual: false, ended: Promise.resolve() };
    check.ended = this.#findRelease()
      .catch((failure) => {
        // What was on offer still is, and can be had without that server.
        if (!check.isManual && this.#state.release) return { phase, error, manualError };
        return { phase: 'idle', error: fileFailureText(failure), manualError: check.isManual } as const;
      })
      .then((found) => {
        this.#check = undefined;
        // The user has gone on with what was on offer before.
        if (this.#state.phase !== 'checking') return;
        const isNews = check.isManual || 'release' in found;
        if (isNews) this.#change(found);
        else Object.assign(this.#state, found);
      });
    return check;
  }

  async #findRelease(): Promise<Partial<State>> {
    const version = app.getVersion();
    const client = { version, cid: await getAnonymousCid(), allowInsecure: isDevelopersOwn() };
    const manifest = await fetchManifest(this.#config.manifestUrls, client);
    this.#state.lastCheck = Date.now();
    await writeStateFile({ lastCheck: this.#state.lastCheck });
    const isNewer = compareVersions(manifest.version, version) > 0;
    if (!isNewer || !channelAccepts(this.#config.channel, manifest.channel)) return { phase: 'idle', release: null };
    const force = manifest.force || compareVersions(version, manifest.minVersion) < 0;
    if (!force && manifest.version === this.#state.skippedVersion) return { phase: 'idle', release: null };
    const release = { ...manifest, force };
    if (!(await hasUsablePackage(release))) return { phase: 'available', release };
    return { phase: 'ready', release, downloadedVersion: release.version, progress: whole(release) };
  }

  async #bring(release: UpdateManifest, signal: AbortSignal): Promise<void> {
    const { version, size } = release;
    const tell = (received: number, total: number) => {
      const percent = total ? Math.min(100, Math.round((received / total) * 100)) : 0;
      this.#change({ progress: { received, total: total || size, percent } });
    };
    this.#change({
      phase: 'downloading',
      error: '',
      manualError: false,
      progress: { ...whole(release), received: 0, percent: 0 },
    });
    try {
      const path = await bringInstaller(release, this.#config.assetMirrors, { signal, progress: tell });
      logUpdate(`下载完成并校验通过 v${version} · ${path}`);
      await writeStateFile({ downloadedVersion: version, downloadedPath: path });
      this.#change({ phase: 'ready', downloadedVersion: version, progress: whole(release) });
    } catch (failure) {
      if (signal.aborted) {
        this.#change({ phase: 'available', error: '' });
        return;
      }
      const error = fileFailureText(failure);
      logUpdate(`下载失败 v${version}：${error}`);
      this.#change({ phase: 'error', error });
    }
  }

  async #handOver(release: UpdateManifest): Promise<void> {
    const { version, sha256 } = release;
    const path = await installerPath(release);
    if (!(await isInstallerThere(release))) {
      this.#change({ phase: 'available', error: '安装包丢失，请重新下载' });
      return;
    }
    if (!(await isInstallerSound(release, path))) {
      logUpdate(`安装包已被更改，未启动 v${version} · ${path}`);
      this.#change({ phase: 'available', error: '安装包已被更改，已将它删除，请重新下载' });
      return;
    }
    const installDir = dirname(app.getPath('exe'));
    const args = ['--silent', installDir, '--no-shortcuts', '--launch', '--wait-pid', String(process.pid)];
    const launch = await launchInstallerOutsideJob({ path, sha256 }, args);
    if (!launch.ok) {
      await this.#failInstallLaunch(launch.error);
      return;
    }
    logUpdate(`已交出安装器 pid=${launch.pid} · ${path} · 目标 ${installDir}`);
    await writeStateFile({ pendingInstallVersion: version, lastInstallError: '', failedInstallVersion: '' });
    Object.assign(this.#state, { lastInstallError: '', failedInstallVersion: '' });
    void pause(LAST_WORDS).then(() => {
      logUpdate('应用退出，交棒安装器');
      return endForGood();
    });
  }

  /** No installation has begun, and the application stays open. */
  async #failInstallLaunch(reason: string): Promise<void> {
    logUpdate(`安装器启动失败：${reason}`);
    const forgotten = { lastInstallError: '', failedInstallVersion: '' };
    await writeStateFile({ pendingInstallVersion: '', ...forgotten });
    const way = this.#state.release?.manualUrl ? '下载慢？用网盘' : '手动下载';
    const error = `没能启动安装程序（${reason}）。请点下方「${way}」手动安装`;
    this.#change({ phase: 'error', manualError: true, error, ...forgotten });
  }

  /** Compares the running version with the one whose installer was started last. */
  async #reconcileInstallResult(): Promise<void> {
    const current = app.getVersion();
    const { pendingInstallVersion: pending, lastInstallError, failedInstallVersion } = await readStateFile();
    const isInstalled = compareVersions(current, pending || failedInstallVersion) >= 0;
    if (!pending && !lastInstallError) return;
    if (isInstalled) {
      if (pending) logUpdate(`对账：安装成功，当前 v${current}`);
      await writeStateFile({
        installedVersion: current,
        pendingInstallVersion: '',
        lastInstallError: '',
        failedInstallVersion: '',
        ...(pending && { downloadedVersion: '', downloadedPath: '' }),
      });
      return;
    }
    if (!pending) return;
    const log = join(app.getPath('temp'), 'virda-silent-install.log');
    const hint = existsSync(log) ? `（详情见 ${log}）` : '';
    logUpdate(`对账：仍是 ${current}，未升级到 ${pending} —— 判定上次安装未生效`);
    await writeStateFile({
      pendingInstallVersion: '',
      lastInstallError: `自动更新未能完成，当前仍是 ${current}${hint}`,
      failedInstallVersion: pending,
    });
    this.#change({ phase: 'error', manualError: true, error: `上次自动更新安装未生效${hint}，请手动下载安装` });
  }
}

/** Whether the version's installer lies ready. Its content is looked at right before it is started. */
async function hasUsablePackage(release: UpdateManifest): Promise<boolean> {
  const { downloadedVersion } = await readStateFile();
  return downloadedVersion === release.version && (await isInstallerThere(release).catch(() => false));
}

function whole({ size }: UpdateManifest): State['progress'] {
  return { received: size, total: size, percent: 100 };
}

/** A developer tries updates out, with servers of this computer. */
function isDevelopersOwn(): boolean {
  return process.env.VD_UPDATE_DEV === '1';
}

function takesPart(): boolean {
  return app.isPackaged || isDevelopersOwn();
}
