import { dirname } from 'node:path';

/** The installer as it was released. */
export interface KnownInstaller {
  path: string;
  sha256: string;
}

/** One argument as Windows programs take their command lines apart. */
export function quoteWindowsArgument(value = ''): string {
  if (value && !/[\s"]/.test(value)) return value;
  return `"${value.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, '$&$&')}"`;
}

export function buildInstallerCommandLine(setupPath: string, args: string[] = []): string {
  return [setupPath, ...args].map(quoteWindowsArgument).join(' ');
}

/**
 * The PowerShell script that has Windows start the installer, as no child of the application. It holds the installer's
 * file from before the digest until the new process has opened it: meanwhile nobody can write, replace or move it, nor the
 * folders on the way. The last line of its output tells how it went.
 */
export function buildWmiCreateScript(commandLine: string, { path, sha256 }: KnownInstaller): string {
  const folder = dirname(path);
  const way = [dirname(folder), folder, path].map(literal).join(', ');
  return `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
try { [Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false } catch { }
$line = ${literal(commandLine)}
$file = $null
try {
  $file = [System.IO.File]::Open(${literal(path)}, 'Open', 'Read', 'Read')
  $links = @(${way}) | Where-Object { [System.IO.File]::GetAttributes($_).HasFlag([System.IO.FileAttributes]::ReparsePoint) }
  $sha256 = New-Object System.Security.Cryptography.SHA256CryptoServiceProvider
  $digest = [System.BitConverter]::ToString($sha256.ComputeHash($file)).Replace('-', '')
  if ($links -or $digest -ne '${sha256}') {
    $result = 'VDCHANGED'
  } else {
    try {
      $made = Invoke-CimMethod -ClassName Win32_Process -MethodName Create -Arguments @{ CommandLine = $line }
      if ($made.ReturnValue -eq 0) { $result = "VDOK 0 $($made.ProcessId)" } else { $result = "VDFAIL $($made.ReturnValue)" }
    } catch {
      $first = $_.Exception.Message
      try {
        $made = ([wmiclass]'Win32_Process').Create($line)
        if ($made.ReturnValue -eq 0) { $result = "VDOK2 0 $($made.ProcessId)" } else { $result = "VDFAIL2 $($made.ReturnValue)" }
      } catch {
        $result = "VDERR $first | $($_.Exception.Message)"
      }
    }
    if ($result -like 'VDOK*') { Start-Sleep -Seconds 1 }
  }
} catch {
  $result = "VDERR $($_.Exception.Message)"
} finally {
  if ($file) { $file.Dispose() }
}
Write-Output $result
`.trim();
}

/** PowerShell takes typographic quotes for plain ones, and folders can have them in their names. */
function literal(text: string): string {
  return `'${text.replace(/['\u2018-\u201b]/g, '$&$&')}'`;
}
