# What the programs beside this one start is no part of the agent's command: the user continues to work in it, and may
# have unsaved text. Without BRANTLIX_COMMAND_OF, it ends neither with the command nor with Tessro. Without
# UserInstallation, LibreOffice opens with the user's settings. Without the others, git finds the user's editor in its
# terminals, and Playwright shows its reports.
unset BRANTLIX_COMMAND_OF UserInstallation GIT_EDITOR GIT_SEQUENCE_EDITOR VISUAL EDITOR PLAYWRIGHT_HTML_OPEN
# Removes these programs from PATH, so that the real ones are found.
all=${0%/*/*}/
after=${PATH##*"$all"}
case $PATH in *"$all"*) PATH=${PATH%%"$all"*}${after#*:} ;; esac
# When memory runs out, Linux ends the agents' commands first: they have 500.
echo 200 2>/dev/null >/proc/self/oom_score_adj
