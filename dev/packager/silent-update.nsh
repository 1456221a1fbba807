# The running application starts its successor's installer without questions, by these words:
#   --silent FOLDER --no-shortcuts --launch --wait-pid ID
# It waits for that process to end, and then has itself installed by the words that the installer knows anyway.

!ifndef BUILD_UNINSTALLER

!include LogicLib.nsh

!define UPDATE_LOG "$TEMP\virda-silent-install.log"
# The application ends seconds after it has started this. Where it has not, the designer has stayed.
!define UPDATE_PATIENCE 60000

!macro preInit
  Call updateSilently
!macroend

# What users have set beside the program stays, though all files there are replaced.
!macro customInit
  InitPluginsDir
  ${If} ${FileExists} "$INSTDIR\update-config.json"
    CopyFiles /SILENT "$INSTDIR\update-config.json" "$PLUGINSDIR\update-config.json"
  ${EndIf}
!macroend

!macro customInstall
  ${If} ${FileExists} "$PLUGINSDIR\update-config.json"
    CopyFiles /SILENT "$PLUGINSDIR\update-config.json" "$INSTDIR\update-config.json"
  ${EndIf}
!macroend

Function updateSilently
  StrCpy $R0 "" # the folder
  StrCpy $R1 0 # the process to wait for
  StrCpy $R2 "/S --updated"
  StrCpy $R4 "" # the program to start afterwards

  System::Call 'kernel32::GetCommandLineW() p .r0'
  System::Call 'shell32::CommandLineToArgvW(p r0, *i .r1) p .r2'
  StrCpy $3 0
  StrCpy $5 "" # the word before
  ${While} $3 < $1
    IntOp $4 $3 * ${NSIS_PTR_SIZE}
    IntPtrOp $4 $2 + $4
    System::Call '*$4(p .r6)'
    System::Call 'kernel32::lstrcpynW(w .r7, p r6, i ${NSIS_MAX_STRLEN}) p'
    ${If} $5 == "--silent"
      StrCpy $R0 $7
    ${ElseIf} $5 == "--wait-pid"
      StrCpy $R1 $7
    ${ElseIf} $7 == "--no-shortcuts"
      StrCpy $R2 "$R2 --no-desktop-shortcut"
    ${ElseIf} $7 == "--launch"
      StrCpy $R2 "$R2 --force-run"
      StrCpy $R4 "${PRODUCT_FILENAME}.exe"
    ${EndIf}
    StrCpy $5 $7
    IntOp $3 $3 + 1
  ${EndWhile}
  System::Call 'kernel32::LocalFree(p r2)'
  ${If} $R0 == ""
    Return
  ${EndIf}

  SetSilent silent
  FileOpen $R3 "${UPDATE_LOG}" w
  FileWriteUTF16LE /BOM $R3 "${VERSION} -> $R0$\r$\n"

  # 0x100000: to wait for it.
  System::Call 'kernel32::OpenProcess(i 0x100000, i 0, i R1) p .r0'
  ${If} $0 P<> 0
    System::Call 'kernel32::WaitForSingleObject(p r0, i ${UPDATE_PATIENCE}) i .r1'
    System::Call 'kernel32::CloseHandle(p r0)'
    ${If} $1 <> 0
      FileWriteUTF16LE $R3 "The application is still running: $1$\r$\n"
      FileClose $R3
      SetErrorLevel 1
      Quit
    ${EndIf}
  ${EndIf}

  # Meanwhile this process keeps its own file as it is. The folder comes last, and without quotes.
  ClearErrors
  FileOpen $0 "$R0\.update" a
  ${If} ${Errors}
    FileWriteUTF16LE $R3 "Asking for the rights to write there$\r$\n"
    ClearErrors
    ExecShellWait "runas" "$EXEPATH" "$R2 /D=$R0"
    StrCpy $1 0
  ${Else}
    FileClose $0
    Delete "$R0\.update"
    ExecWait '"$EXEPATH" $R2 /D=$R0' $1
  ${EndIf}
  ${If} ${Errors}
    StrCpy $1 1
  ${EndIf}
  FileWriteUTF16LE $R3 "Ended with $1$\r$\n"
  FileClose $R3
  # Also where nothing was installed, the designer goes on. Where the program runs already, this shows its window.
  ${If} $R4 != ""
    Exec '"$R0\$R4"'
  ${EndIf}
  SetErrorLevel $1
  Quit
FunctionEnd

!endif
