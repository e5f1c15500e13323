# What the programs beside this one start is no part of the command: the user goes on in it, and may have unsaved words.
# Without the mark it ends neither with the command nor with Tessro, and in its terminals git finds an editor.
unset BRANTLIX_COMMAND_OF GIT_EDITOR GIT_SEQUENCE_EDITOR VISUAL EDITOR
# And it finds the real programs.
all=${0%/*/*}/
after=${PATH##*"$all"}
case $PATH in *"$all"*) PATH=${PATH%%"$all"*}${after#*:} ;; esac
# When memory runs out, a command goes first.
echo 200 2>/dev/null >/proc/self/oom_score_adj
